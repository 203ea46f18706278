/*
 * Tests courseware uploads against a fake storage that answers from a prepared list, and the drive
 * summary against the fake server. `upload` fills the list, runs one upload and returns what its
 * callbacks heard and how often credentials were fetched. The list and the recorded keys are
 * shared by all tests, so each upload test sets its own answers and the keys are cleared
 * afterwards.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { PutCallback, PutOptions, StorageError } from '@platform/storage';
import { refusal, startEntrance } from '../testing/entrance';

/**
 * Vitest moves `vi.mock` above the imports, so the state its factory uses has to be hoisted too.
 */
const stored = vi.hoisted(() => ({ answers: [] as (string | undefined)[], keys: [] as string[] }));
vi.mock('@foundation/cloud', () => ({
  openCloud: () => ({
    createStorage: async () => ({
      putObject({ Bucket, Key }: PutOptions, callback: PutCallback) {
        stored.keys.push(`${Bucket}/${Key}`);
        // Each put takes the next answer. An error code refuses it; undefined, which an empty list
        // also gives, lets it through.
        const refused = stored.answers.shift();
        // The callback runs only after `putObject` has returned, as with a real request.
        queueMicrotask(() =>
          refused ? callback({ Code: refused } as StorageError) : callback(null, { Location: 'host/file' }),
        );
      },
    }),
  }),
}));

const TOKEN = { cos_bucket: 'files', cos_app_id: '1', cos_region: null, credentials: {} };
afterEach(() => {
  stored.keys = [];
  vi.unstubAllGlobals();
});

async function upload(answers: (string | undefined)[], getToken: () => object = () => TOKEN) {
  stored.answers = answers;
  const { services, asked } = startEntrance({ 'class.get_cos_token': getToken }, { unionid: 'un_t1' });
  const outcomes: string[] = [];
  // The digest is set beforehand and the extension is in capitals, so the expected key ends in
  // `abc.zip`.
  const file = Object.assign(new File(['x'], 'Log.ZIP'), { md5: 'abc' });
  await services.courseWareService.uploadFile(file, {
    success: (address) => outcomes.push(address),
    error: () => outcomes.push('failed'),
  });
  // `uploadFile` may resolve before the repeats are over, so the helper waits until the answers
  // are used up, then one timer turn longer for the last callback.
  await vi.waitFor(() => expect(stored.answers).toEqual([]));
  await new Promise((done) => setTimeout(done));
  return { outcomes, tokens: asked('class.get_cos_token').length };
}

// The columns are the storage's answers, the callbacks heard and the credentials fetched. `error`
// is called for every refused attempt, so a repeat that succeeds gives 'failed' and then the
// address, with two tokens.
test.each([
  ['goes through at once', [undefined], ['http://host/file'], 1],
  ['is repeated with new credentials', ['AccessDenied', undefined], ['failed', 'http://host/file'], 2],
  ['is given up after the third refusal', Array(3).fill('AccessDenied'), ['failed', 'failed', 'failed'], 3],
  ['is not repeated after another error', ['NetworkError'], ['failed'], 1],
])('an upload %s', async (_name, answers, outcomes, tokens) => {
  // Read before the upload, because the fake storage empties this same array.
  const attempts = answers.length;
  await expect(upload(answers)).resolves.toEqual({ outcomes, tokens });
  expect(stored.keys).toHaveLength(attempts);
  expect(stored.keys[0]).toMatch(/^files-1\/big_class\/un_t1\/file\/\d+\/abc\.zip$/);
});

test('each of several uploads has its own attempts', async () => {
  // Five refusals meet five uploads at once. If each loses its first put, its second finds the
  // list empty and succeeds; a limit of three counted over all uploads together would give some
  // up.
  stored.answers = Array(5).fill('AccessDenied');
  const { services } = startEntrance({ 'class.get_cos_token': () => TOKEN }, { unionid: 'un_t1' });
  const success = vi.fn();
  for (let count = 0; count < 5; count++) {
    void services.courseWareService.uploadFile(new File(['x'], 'a.pdf'), { success, error: () => {} });
  }
  await vi.waitFor(() => expect(success).toHaveBeenCalledTimes(5));
});

test('an upload without credentials fails instead of waiting', async () => {
  const getToken = () => {
    throw refusal(5);
  };
  await expect(upload([], getToken)).resolves.toMatchObject({ outcomes: ['failed'] });
});

test('the drive is that of the user who has logged in since the start', async () => {
  const { services, shell, asked } = startEntrance({ 'user.get_material_summary': () => ({}) });
  // The login is stored only after the services have been built, so the token has to be read at
  // the time of the call.
  Object.assign(shell.settings, { token: 'fresh', unionid: 'un_t1' });
  await services.courseWareService.getSummary();
  expect(asked('user.get_material_summary')).toMatchObject([{ token: 'fresh' }]);
});
