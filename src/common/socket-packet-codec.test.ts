import { expect, test } from 'vitest';
import { SocketPacketCodec } from './socket-packet-codec';

const units = (text: string) => Array.from(text, (unit) => unit.charCodeAt(0));

test('a packet has the id in four units, then the length of the route', () => {
  const route = 'gate.gateHandler.queryEntry';
  const packet = SocketPacketCodec.encode(258, route, '{}');
  expect(units(packet.slice(0, 5))).toEqual([0, 0, 1, 2, 27]);
  expect(packet.slice(5)).toBe(`${route}{}`);
});

test.each([
  [2, 'a', '{"text":"你好 😀"}'],
  [0xfffffffe, 'r'.repeat(255), '{}'],
])('packet %i comes back as it was', (id, route, body) => {
  expect(SocketPacketCodec.decode(SocketPacketCodec.encode(id, route, body))).toEqual({ id, route, body });
});

test('a route that does not fit is refused', () => {
  expect(() => SocketPacketCodec.encode(2, 'r'.repeat(256), '')).toThrow('route maxlength is overflow');
});
