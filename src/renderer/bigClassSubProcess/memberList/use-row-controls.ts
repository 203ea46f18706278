import { refAutoReset } from '@vueuse/core';
import { computed, watch } from 'vue';
import { subWindowIpc } from '@classroom/bridge';
import { MEMBER_ORDERS } from '@classroom/constants';
import { usePersonalInfoModule, useScreenShareModule } from '@classroom/store';
import type { Flag } from '@common/records';
import { t } from '@foundation/language';
import { debounceFn } from '@foundation/utilities/rate-limits';
import { CONTROLS, isOn, mayChange, rests, type Control, type Member } from './controls';
import { memberText } from './texts';

/** Of several presses on one row within this time the last one counts. */
const BURST_MS = 300;
/** By then the class has answered or refused. */
const PATIENCE_MS = 3000;

/** The rights in a member's row, and the user's commands to change them. */
export function useRowControls(member: () => Member) {
  const self = usePersonalInfoModule();
  const share = useScreenShareModule();
  const asked = refAutoReset<Control['name'] | ''>('', PATIENCE_MS);

  const controls = computed(() =>
    CONTROLS.map((control) => {
      const { name } = control;
      const isResting = rests(name, member());
      const isBlocked = name === 'board' && share.getIsOpenScreenCapture;
      const isOwn = member().user_id === self.getSelfUserId;
      const isAllowed = mayChange(self.role, name, member(), isOwn);
      const state = isOn(control, member());
      let tip = isAllowed ? memberText(`${name}${state ? 'On' : 'Off'}`) : '';
      if (isAllowed && isResting) tip = memberText('isOffPodium');
      if (isBlocked) tip = t('c_disabledBoard');
      return {
        ...control,
        isOn: state,
        isResting,
        isLocked: isResting || isBlocked || !isAllowed,
        isAsked: asked.value === name,
        tip,
      };
    }),
  );

  watch(
    () => CONTROLS.map(({ field }) => member()[field]),
    () => (asked.value = ''),
  );

  const send = debounceFn((field: Control['field'], flag: Flag) => {
    const userInfo = { ...member() };
    const data = { userInfo, flag, userId: userInfo.user_id };
    const { kind: type } = MEMBER_ORDERS[field];
    subWindowIpc.notifyBigClassRenderer('user-module-update', { type, data });
  }, BURST_MS);

  function press(control: (typeof controls.value)[number]): void {
    if (control.isLocked) return;
    asked.value = control.name;
    // The opposite of what the user saw, also when somebody else is quicker.
    send(control.field, member()[control.field] ? 0 : 1);
  }

  return { controls, press };
}
