// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ref } from 'vue';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { member, openClass, OWN_ID } from '../../../testing/open-class';
import { useMicrophoneState } from '../../../home/use-microphone-state';
import { useTileActions } from './use-tile-actions';

test('a missing microphone is told as long as it is missing, and its right stays as it is; a broken one can be muted', () => {
  // Both getters below read this one list, so taking the headset out of it unplugs the device, and
  // the current microphone falls back to an empty id.
  const list = [{ deviceId: '1', deviceName: 'Headset' }];
  const devices = Object.assign(new TinyEventEmitter<Record<string, unknown[]>>(), {
    getMicDevicesList: () => [...list],
    getCurrentMicDevice: () => list[0] ?? { deviceId: '', deviceName: '' },
  });
  const { enter, messages } = openClass({ services: { quorvoTrtc: { devices } } });
  const warn = vi.spyOn(toast, 'warning');
  // Spread over the member on each read: setting it changes a right as the server would, and the
  // computed actions follow.
  const own = ref({});
  const { actions, handleClick, leave } = enter(() => {
    // The actions don't listen to the devices themselves, so the microphone's state has to be kept
    // up in the same scope.
    useMicrophoneState();
    return useTileActions(
      () => member(OWN_ID, { role: 0, ...own.value }),
      () => {},
    );
  });
  const sign = () => actions.value.find(({ name }) => name === 'micro')!;
  expect(sign()).toMatchObject({ icon: 'mic', text: '关闭麦克风' });

  const [headset] = list.splice(0);
  devices.emit('onDeviceChange', 'microphone', 'removed');
  expect(sign()).toMatchObject({ icon: 'mic-disable', text: '未检测到麦克风' });
  handleClick('micro');
  // The press only warns. No message goes out, so the right to speak is the same when the headset
  // is back.
  expect([warn.mock.calls, messages.sent]).toEqual([[['未检测到麦克风']], []]);

  list.push(headset!);
  devices.emit('onDeviceChange', 'microphone', 'added');
  expect(sign().icon).toBe('mic');

  devices.emit('onError', -1319);
  expect(sign()).toMatchObject({ icon: 'mic-disable', text: '麦克风被占用' });
  // Once muted, the button offers to open the microphone again instead of naming the error.
  own.value = { is_forbid_microphone: 1 };
  expect(sign().text).toBe('开启麦克风');
  own.value = {};
  // A device that was tried again clears the error without being unplugged.
  devices.emit('onDeviceTried', 'microphone');
  expect(sign().icon).toBe('mic');
  leave();
});
