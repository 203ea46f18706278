import { computed } from 'vue';
import { InStep } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { usePublicClass } from '../../page';
import { liveCommands, type StoredBackgrounds } from '../../services/api';
import { DEFAULT_BACKGROUND, isOwn, usePublicClassStore, useRoomModule } from '../../store';

const IN_FORCE = 2;
const OF_NO_CONCERN = 2;
const ADMINISTRATOR = 1;

/** The server keeps a colour as one number. */
const colourOf = (value: string | number) =>
  /^\d+$/.test(String(value)) ? `#${Number(value).toString(16).padStart(6, '0')}` : String(value);

/** The server's record of the viewers' background. */
export function backgroundOf(stored: StoredBackgrounds) {
  const { background_color: colour, background_image: image } = stored;
  const isImage = image?.state === IN_FORCE;
  return {
    type: isImage ? ('background' as const) : ('color' as const),
    colorVal: colour?.background_value ? colourOf(colour.background_value) : DEFAULT_BACKGROUND.colorVal,
    backgroundVal: String(image?.background_value ?? ''),
  };
}

/** The background of the pictures, here and for the viewers. */
export function useBackground() {
  const { services, ipc } = usePublicClass();
  const room = useRoomModule();

  const background = new InStep(async () =>
    room.setFinalType(backgroundOf(await liveCommands.getMixinBackground())),
  );
  void background.update();
  endWithScope(
    // Somebody may have changed it while the messages were cut off.
    services.quorvoTim.on('txIm-enter-room', () => void background.update()),
    services.quorvoTim.on('background_change', (change) => {
      if (change.operation_type === OF_NO_CONCERN) return;
      if (!isOwn(change.from_user_id)) {
        const isAdministrator = change.source_type === ADMINISTRATOR;
        toast.info(
          (isAdministrator ? t('l_pic_admin') : change.from_user_name || t('c_teacher')) +
            t('l_change_toast'),
        );
      }
      void background.update();
      // The mixed picture takes it over with the next layout.
      if (usePublicClassStore().inClass) {
        services.layouts.send().catch(ipc.logFailure);
      }
    }),
  );

  return computed(() => {
    const { type, colorVal, backgroundVal } = room.finalType;
    return {
      backgroundColor: colorVal,
      backgroundImage: type === 'color' ? '' : `url(${JSON.stringify(backgroundVal)})`,
    };
  });
}
