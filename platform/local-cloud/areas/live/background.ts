/*
 * Reads and changes two settings in a live's studio: the background and the picture size. The
 * routes find the studio through `studios.caller` and write to it directly, so a later read shows
 * the last change. `background_save` also sends the new background to the live through
 * `studios.sync`; the others only store.
 */
import type { Routes } from '../../contract';
import { badFields } from '../support/refusals';
import { numberOf, textOf, type Studios } from './studios';

/** The background behind a live's members, and the size of the sent picture. */
export const backgroundRoutes = (studios: Studios): Routes => ({
  '_live_client_sever/_live_client/background_info': (request) => {
    const { type, color, image } = studios.caller(request).studio.background;
    // State 2 marks the part in use and 1 the other. With type 2 and an image present, the colour
    // gets 2 and the image 1; a part without a value is an empty list.
    return {
      background_color: type ? { background_value: color, state: type === 2 ? 2 : 1 } : [],
      background_image: image ? { background_value: image, state: type === 1 ? 2 : 1 } : [],
    };
  },

  '_live_client_sever/_live_client/background_save': (request) => {
    const { live, studio, me, person } = studios.caller(request);
    const value = request.record('background_value');
    const type = numberOf(request.fields.background_type, 2);
    // Replaces colour and image together, so an earlier image is lost unless the request sends it
    // again.
    studio.background = {
      type,
      color: numberOf(value.background_color),
      image: textOf(value.background_image),
    };
    studios.sync(live, 'background_change', {
      operation_type: 1,
      from_user_id: me,
      from_user_name: person.nickname,
      source_type: 2,
      background_type: type,
      background_color: studio.background.color,
      background_image: studio.background.image,
    });
    return {};
  },
  '_live_client_sever/_live_client/set_background': (request) => {
    const { studio, fields } = studios.caller(request);
    // Choosing a colour this way also drops the image.
    studio.background = { type: 2, color: numberOf(fields.background_color), image: '' };
    return {};
  },
  '_live_client_sever/_live_client/update_quality': (request) => {
    const { studio } = studios.caller(request);
    const [width, height] = [request.number('video_width'), request.number('video_height')];
    // Written as a negation so that NaN is refused too; a test for `<= 0` would let it pass.
    if (!(width > 0 && height > 0)) throw badFields('清晰度无效', 'This is no size of a picture');
    studio.quality = { width, height };
    return {};
  },
});
