import type { Size } from '@common/geometry';
import { LocalStore } from '@foundation/settings';
import { asFields, numberIn } from '../../received';
import { cameraOfWidth, isLayoutOffered, useRoomModule, useStatusBarModule } from '../../store';

/** This computer remembers for each live where its teacher's camera stands, so that a pause changes nothing. */
const keyOf = () => `liveLayout-${useRoomModule().roomInfo.room_id ?? ''}`;

export function placeCamera(position: number, size: Size): void {
  const bar = useStatusBarModule();
  bar.positionTemplate = position;
  bar.setCameraSize(size);
  bar.updateMixinPosition();
  LocalStore.setData({ [keyOf()]: { position, width: size.width } });
}

/** At the entry. Viewers get it with this teacher's first layout: until then a colleague may present. */
export function restoreLayout(): void {
  const bar = useStatusBarModule();
  const kept = asFields(LocalStore.getSingleData(keyOf()));
  const [position, width] = [numberIn(kept, 'position'), numberIn(kept, 'width')];
  if (isLayoutOffered(position, width)) {
    bar.positionTemplate = position;
    bar.setCameraSize(cameraOfWidth(width));
  }
  bar.updateMixinPosition();
}
