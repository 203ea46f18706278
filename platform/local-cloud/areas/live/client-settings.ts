/*
 * Keeps a teacher's beauty settings and virtual backgrounds under his union id, for reading,
 * saving and clearing. The handlers share `settingsOf`, which returns the stored object itself, so
 * they change it in place. A save merges what was sent into the stored settings, whereas clearing
 * resets one of the two parts.
 */
import type { CloudRequest, Fields, Routes } from '../../contract';
import type { ClientSettings } from '../../world/model';
import { teaches } from '../../world/teaches';
import type { World } from '../../world/world';
import { noRight } from '../support/refusals';
import { textOf } from './studios';

const HOME = '_live_client_sever/_live_client';

/** A record, or its JSON text. */
function recordOf(request: CloudRequest, name: string): Fields {
  // Text wins over a record. Broken JSON, null, lists and plain values all end as an empty record,
  // which changes nothing; null needs its own test because its `typeof` is also "object".
  const text = request.text(name);
  if (!text) return request.record(name);
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && value && !Array.isArray(value) ? (value as Fields) : {};
  } catch {
    return {};
  }
}

/** Beauty settings and virtual backgrounds follow a teacher to another machine. */
export function clientSettingsRoutes(world: World): Routes {
  // Stores empty settings at the first request, so that even a read leaves an entry behind.
  const settingsOf = (request: CloudRequest): ClientSettings =>
    (world.data.clientSettings[request.unionid()] ??= { beauty: '', use_background: '', files: [] });

  return {
    [`${HOME}/get_user_client_conf`]: (request) => {
      const { beauty, use_background, files } = settingsOf(request);
      return { beauty_conf_info: beauty, background_info: { use_background, file_list: files } };
    },
    // Fields that a caller does not send arrive empty and stay as they are.
    [`${HOME}/save_user_client_conf`]: (request) => {
      if (!teaches(world, request.unionid())) throw noRight();
      const settings = settingsOf(request);
      settings.beauty = request.text('beauty_conf_info') || settings.beauty;
      const change = recordOf(request, 'background_info');
      // Tests for the key and not for a value, so an empty text clears the background, while an
      // empty `beauty_conf_info` above keeps the old setting.
      if ('use_background' in change) settings.use_background = textOf(change.use_background);
      // The upload time serves as a file's key. It is compared as text, so the number 5 and the
      // text "5" mean the same file, and module 1 removes each file with that time.
      const upload_time = String(change.upload_time ?? '');
      if (String(change.module) === '0' && change.url) {
        settings.files.push({ upload_time, img_url: textOf(change.url) });
      } else if (String(change.module) === '1') {
        settings.files = settings.files.filter((file) => file.upload_time !== upload_time);
      }
      return {};
    },
    [`${HOME}/clear_user_client_conf`]: (request) => {
      const settings = settingsOf(request);
      // Type 1 resets beauty alone; any other value resets the background together with its files.
      if (request.text('type') === '1') settings.beauty = '';
      else Object.assign(settings, { use_background: '', files: [] });
      return {};
    },
  };
}
