/*
 * Runs the device tests as a preview while the component is mounted, and stops them when it goes.
 * Two dialogs use the same devices: while one is open, errors aren't told here, and after both are
 * closed the preview starts again if class hasn't begun. The camera's condition is mirrored into
 * the store's list of cameras, and `problem` names the one fault to show.
 */
import { computed, onBeforeUnmount, onMounted, watch, type ShallowRef } from 'vue';
import { useOperateAuthModule, usePersonalInfoModule, useRootStore, useUsersModule } from '@classroom/store';
import type { MemberRecord } from '@common/records';
import { useDevice } from '@foundation/devices/use-device';
import { useClassroom } from '../../page';
import { useDeviceErrors } from './use-device-errors';

const LEVEL_REPORT_MS = 300;

/** Camera and microphone before class: nobody else sees or hears them yet. */
export function useLocalPreview(view: Readonly<ShallowRef<HTMLElement | null>>) {
  const { quorvoTrtc } = useClassroom().services;
  const root = useRootStore();
  const cameras = useOperateAuthModule();
  const userId = usePersonalInfoModule().getSelfUserId;
  // A copy that counts as online, leaving the store's record untouched. It is undefined while the
  // list lacks the user.
  const member = computed((): Readonly<MemberRecord> | undefined => {
    const own = useUsersModule().getUserList[userId];
    return own && { ...own, is_online: 1 };
  });
  const { problem: cameraProblem } = useDevice(quorvoTrtc.devices, 'camera');
  const { problem: microphoneProblem } = useDevice(quorvoTrtc.devices, 'microphone');

  function start(): void {
    // An unknown member has no prohibitions yet, so both devices start. The camera also needs an
    // element to draw in.
    if (!member.value?.is_forbid_microphone) quorvoTrtc.devices.startMicDeviceTest(LEVEL_REPORT_MS);
    if (!member.value?.is_forbid_camera && view.value) quorvoTrtc.devices.startCameraDeviceTest(view.value);
  }

  onMounted(start);
  /** The device test and the beauty dialog take the camera with them, and say themselves what is wrong. */
  const isElsewhere = () => root.isShowDeviceTest || root.isShowBeauty;
  // Starts only when neither dialog is open and class is still to come. It waits for the patched
  // page, so that `view` is up to date.
  watch(isElsewhere, (isAway) => isAway || !root.beforeClass || start(), { flush: 'post' });
  watch(
    cameraProblem,
    (problem) => (problem ? cameras.removeCameraOpenId(userId) : cameras.addCameraOpenId(userId)),
    { immediate: true },
  );

  useDeviceErrors(() => !isElsewhere());
  onBeforeUnmount(() => {
    // The class may begin while a dialog tests the devices; it ends its tests itself.
    if (!root.isShowDeviceTest) quorvoTrtc.devices.stopMicDeviceTest();
    // The beauty dialog keeps only the camera, so the microphone is stopped while it is open. The
    // device test keeps both.
    if (!isElsewhere()) quorvoTrtc.devices.stopCameraDeviceTest();
  });

  // The camera comes first when both fail, and a device that the member may not use is no problem.
  const problem = computed(() => {
    if (cameraProblem.value && !member.value?.is_forbid_camera) {
      return { kind: 'camera', problem: cameraProblem.value } as const;
    }
    if (microphoneProblem.value && !member.value?.is_forbid_microphone) {
      return { kind: 'microphone', problem: microphoneProblem.value } as const;
    }
    return undefined;
  });
  return { member, problem, start };
}
