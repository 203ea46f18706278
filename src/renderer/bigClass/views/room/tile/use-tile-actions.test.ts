// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { toast } from '@foundation/ui/toast/toast';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { member, openClass, OWN_ID } from '../../../testing/open-class';
import { useMicrophoneState } from '../../../home/use-microphone-state';
import { useTileActions } from './use-tile-actions';

test('a missing microphone is told as long as it is missing, and its right stays as it is', () => {
  const list = [{ deviceId: '1', deviceName: 'Headset' }];
  const devices = Object.assign(new TinyEventEmitter<{ onDeviceChange: [string, string] }>(), {
    getMicDevicesList: () => [...list],
    getCurrentMicDevice: () => list[0] ?? { deviceId: '', deviceName: '' },
  });
  const { enter, messages } = openClass({ services: { quorvoTrtc: { devices } } });
  const warn = vi.spyOn(toast, 'warning');
  const { actions, handleClick, leave } = enter(() => {
    useMicrophoneState();
    return useTileActions(
      () => member(OWN_ID, { role: 0 }),
      () => {},
    );
  });
  const sign = () => actions.value.find(({ name }) => name === 'micro')!;
  expect(sign()).toMatchObject({ icon: 'mic', text: '关闭麦克风' });

  const [headset] = list.splice(0);
  devices.emit('onDeviceChange', 'microphone', 'removed');
  expect(sign()).toMatchObject({ icon: 'mic-disable', text: '未检测到麦克风' });
  handleClick('micro');
  expect([warn.mock.calls, messages.sent]).toEqual([[['未检测到麦克风']], []]);

  list.push(headset!);
  devices.emit('onDeviceChange', 'microphone', 'added');
  expect(sign().icon).toBe('mic');
  leave();
});
