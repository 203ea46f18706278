/*
 * Exercises `useDevice` against a fake service: a test raises the service's events on it and reads
 * the resulting refs. Before each test a new fake and a new effect scope are made, and stopping
 * the scope afterwards ends what the composable tied to it.
 */
import { beforeEach, expect, test } from 'vitest';
import { effectScope, type EffectScope } from 'vue';
import { TinyEventEmitter } from '../utilities/emitter';
import type { DeviceEvents, DeviceService } from './device-service';
import { useDevice } from './use-device';

const microphone = { deviceId: 'm1', deviceName: 'Headset' };
const speaker = { deviceId: 's1', deviceName: 'Speaker' };

class FakeDevices extends TinyEventEmitter<DeviceEvents> {
  microphones = [microphone];
  /**
   * Arrow functions keep `this`, because `useDevice` takes the getters off the service and calls
   * them bare. They read the field at each call, so a test can replace the list.
   */
  getMicDevicesList = () => this.microphones;
  getCurrentMicDevice = () => this.microphones[0] ?? { deviceId: '', deviceName: '' };
  getSpeakerDevicesList = () => [speaker];
  getCurrentSpeakerDevice = () => speaker;
}

let devices: FakeDevices;
let scope: EffectScope;
const use = (kind: 'microphone' | 'speaker') =>
  scope.run(() => useDevice(devices as unknown as DeviceService, kind))!;

// Vitest runs the returned function after each test.
beforeEach(() => {
  devices = new FakeDevices();
  scope = effectScope();
  return () => scope.stop();
});

test('a broken microphone is explained until it works or is tried again', () => {
  const { problem } = use('microphone');
  // The sign is dropped before the lookup: 1319 stands for a microphone in use.
  devices.emit('onError', -1319);
  // A level that was measured before it broke.
  devices.emit('test-mic-volume', 12);
  expect(problem.value).toBe('inUse');
  devices.emit('onDeviceTried', 'microphone');
  expect(problem.value).toBeUndefined();
});

test('a pulled-out microphone is missing until another is there', () => {
  const { problem, chosen } = use('microphone');
  expect([problem.value, chosen.value]).toEqual([undefined, 'm1']);
  // With an empty list the current id becomes "" and the problem "missing", without any error
  // code.
  devices.microphones = [];
  devices.emit('onDeviceChange', 'microphone', 'removed');
  expect([problem.value, chosen.value]).toEqual(['missing', '']);
});

test('another device beside a broken one repairs nothing; a heard loudspeaker works', () => {
  const { problem } = use('microphone');
  devices.emit('onError', -1319);
  devices.microphones = [microphone, { deviceId: 'm2', deviceName: 'Desk' }];
  devices.emit('onDeviceChange', 'microphone', 'added');
  expect(problem.value).toBe('inUse');
  const heard = use('speaker');
  devices.emit('onError', -1321);
  expect(heard.problem.value).toBe('failed');
  // Even a level of 0 clears the failure, since the event counts and not its value.
  devices.emit('test-speaker-volume', 0);
  expect(heard.problem.value).toBeUndefined();
});
