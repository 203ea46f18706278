/*
 * Plays the browser's side of a DevToolsPipe with two in-memory streams: commands are read from
 * `output`, answers and events are written to `input`. Covered are split messages, failing
 * listeners, oversized commands and detached sessions.
 */
import { PassThrough } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { DevToolsPipe } from './devtools';

test('neither a listener that fails nor a huge command ends the talk with the browser', async () => {
  const errors = vi.spyOn(console, 'error').mockReturnValue();
  const [output, input] = [new PassThrough(), new PassThrough()];
  const pipe = new DevToolsPipe(output, input);
  const heard: string[] = [];
  pipe.listen('', (method) => {
    heard.push(method);
    if (method === 'bad') throw new Error('listener');
  });
  // The third message is cut within a key and must be joined with the next chunk.
  input.write('{"method":"bad"}\0{"method":"next"}\0{"meth');
  input.write('od":"last"}\0');
  await vi.waitFor(() => expect(heard).toEqual(['bad', 'next', 'last']));

  // The limit counts bytes: 34,000,000 characters of 3 bytes in UTF-8 make 102,000,000, above
  // 100,000,000.
  await expect(pipe.send('huge', { text: '行'.repeat(34_000_000) })).rejects.toThrow('more than');
  // One error comes from the listener, the other from the refused command.
  expect(errors).toHaveBeenCalledTimes(2);
  const answer = pipe.send('small');
  const { id } = JSON.parse(String(output.read()).slice(0, -1));
  input.write(`{"id":${id},"result":7}\0`);
  expect(await answer).toBe(7);
});

test('nobody waits for the answer of a page that has gone', async () => {
  const [output, input] = [new PassThrough(), new PassThrough()];
  const pipe = new DevToolsPipe(output, input);
  const [lost, other] = [pipe.send('lost', {}, 'gone'), pipe.send('other', {}, 'alive')];
  input.write('{"method":"Target.detachedFromTarget","params":{"sessionId":"gone"}}\0');
  await expect(lost).rejects.toThrow('the page has gone');
  // Ids count from 1, so 2 belongs to `other`.
  input.write('{"id":2,"result":"still there"}\0');
  expect(await other).toBe('still there');
});
