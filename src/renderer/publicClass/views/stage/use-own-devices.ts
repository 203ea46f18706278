/*
 * Serves the controls of the teacher's own camera and microphone: the two switches, the menu of
 * devices and the problem to show. Switching goes through the stage service, while the chosen
 * device is kept both in the device helper and in the status bar store. The menu's rows are built
 * from these at each opening and call back into the functions here. Inside the effects dialog the
 * same code runs without the row that opens that dialog.
 */
import { computed } from 'vue';
import { useDevice } from '@foundation/devices/use-device';
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { openMenu, toast, type MenuItem } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { useBeautyModule, useStatusBarModule } from '../../store';
import { viewText } from './texts';
import { useStageTiles } from './use-stage-tiles';

/** The own camera and microphone: on and off, which ones, and whether the picture is mirrored. */
export function useOwnDevices(isInEffects = false) {
  const { stage, quorvoTrtc, sensorsLogService } = usePublicClass().services;
  const bar = useStatusBarModule();
  /** On the stage; else in the preview beside it. */
  const { hasOwn } = useStageTiles();
  const camera = useDevice(quorvoTrtc.devices, 'camera');
  const microphone = useDevice(quorvoTrtc.devices, 'microphone');

  function toggleCamera(): void {
    // Without a listed camera the press just warns, and the stage service isn't asked.
    if (camera.options.value.length > 0) void stage.devices.switchCamera(!bar.iscameraOn);
    else toast.warning(t('l_noCamera'));
  }

  const hasMicrophone = computed(() => microphone.options.value.length > 0);
  function toggleMicrophone(): void {
    if (hasMicrophone.value) void stage.devices.switchMicrophone(!bar.micOn);
    else toast.warning(t('l_noDevice'));
  }

  function toggleMirror(): void {
    bar.mirror = !bar.mirror;
    // The store has been flipped already, so the engine, the toast and the report below all go by
    // the new value.
    quorvoTrtc.setLocalRender(bar.mirror);
    const outcome = t(bar.mirror ? 'l_openLeftRightMirror' : 'l_closeLeftRightMirror');
    toast.success(outcome);
    sensorsLogService.click('镜像');
    // The outcome is reported only for a picture on stage, switched outside the effects; otherwise
    // a fixed wording is sent.
    publicClassReport({ content: hasOwn.value && !isInEffects ? `切换镜像：${outcome}` : '视频区镜像' });
  }

  function chooseCamera(id: string, name: string): void {
    camera.chosen.value = id;
    bar.updateDeviceId({ camera: id });
    // Choosing a camera while it is off also turns it on; one that is on is left on and just
    // changes the device.
    if (!bar.iscameraOn) void stage.devices.switchCamera(true);
    toast.success(t('l_switchCamera') + name);
    publicClassReport({ content: '切换摄像头' });
  }

  function chooseMicrophone(id: string, name: string): void {
    // Unlike the camera, a muted microphone isn't turned on by a choice: this returns before
    // anything is stored, so the earlier choice stays.
    if (!bar.micOn) return void toast.info(t('l_micOnMute'));
    microphone.chosen.value = id;
    bar.updateDeviceId({ microphone: id });
    toast.success(t('l_microSwitched') + name);
    publicClassReport({ content: '切换麦克风' });
  }

  function openEffects(): void {
    useBeautyModule().beautyDialogState = 0;
    // The prefix tells in the log that the own picture wasn't on stage.
    const place = hasOwn.value ? '' : '非摄像头模式下-';
    sensorsLogService.click(`${place}人像摄像头下拉菜单-选择虚拟背景和美颜`);
  }

  // Makes the menu rows of one kind of device; camera and microphone share it because both helpers
  // have the same shape.
  function rows(
    { options, chosen }: typeof camera,
    icon: 'camera' | 'mic',
    heading: string,
    choose: (id: string, name: string) => void,
  ): MenuItem[] {
    // A single disabled row keeps the heading in the menu when there is nothing to choose.
    if (options.value.length === 0) {
      return [{ label: t('l_noDevice'), icon, heading, disabled: true, run: () => {} }];
    }
    // The heading is set on the first row alone, so it stands once above its group.
    return options.value.map(({ value, label }, index) => ({
      label,
      icon,
      chosen: value === chosen.value,
      heading: index === 0 ? heading : undefined,
      run: () => choose(value, label),
    }));
  }

  const effects: MenuItem = { label: t('l_backgroundAndBeauty'), icon: 'new-beauty', run: openEffects };

  // Builds the rows anew for each press, so the marks for the chosen devices and the mirror are
  // those of that moment.
  function openChoice(event: MouseEvent): void {
    openMenu(
      event.currentTarget as Element,
      [
        ...rows(camera, 'camera', t('c_camera'), chooseCamera),
        ...rows(microphone, 'mic', t('c_microphone'), chooseMicrophone),
        {
          label: t('l_mirrorMode'),
          icon: 'mirror',
          chosen: bar.mirror,
          heading: viewText('ownPicture'),
          run: toggleMirror,
        },
        ...(isInEffects ? [] : [effects]),
      ],
      'top-start',
    );
  }

  // A device that is off has no problem to show. When both are on and fail, the camera's problem
  // comes first and the microphone's appears once the camera's is gone.
  const problem = computed(() => {
    if (bar.iscameraOn && camera.problem.value)
      return { kind: 'camera', problem: camera.problem.value } as const;
    if (bar.micOn && microphone.problem.value) {
      return { kind: 'microphone', problem: microphone.problem.value } as const;
    }
    return undefined;
  });

  return { bar, hasMicrophone, toggleCamera, toggleMicrophone, openChoice, problem };
}
