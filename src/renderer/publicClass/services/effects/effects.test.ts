// @vitest-environment happy-dom
import { beforeEach, expect, test, vi, type Mock } from 'vitest';
import { FailureCodes, HttpFailure } from '@foundation/http';
import { LocalStore } from '@foundation/settings';
import type { AvEngine } from '@platform/av-engine';
import { publicClassIpc } from '../../bridge';
import { useBeautyModule, useStatusBarModule } from '../../store';
import { openLive } from '../../testing/open-live';
import { liveCommands } from '../api';
import type { LiveServices } from '../services-root';
import { backgroundPictures } from './background-pictures';
import { parametersOf, readBeauty, storeBeauty } from './beauty-config';
import { LiveEffects } from './live-effects';

/**
 * Stands for a server that gives no answer; the late-settings tests reject with it so that the
 * first load fails and a later attempt succeeds.
 */
const SILENT = new HttpFailure({ url: '', msg: '', code: FailureCodes.NO_ANSWER });
const FILTER = 'beauty.param.lutquorvolangman.png';
/**
 * Gathers every parameter sent to the fake plug-in. Later values overwrite earlier ones, so it
 * shows the state that the plug-in would be in.
 */
let picture: Record<string, unknown>;
/**
 * The callback that the effects hand to the engine, kept so that a test can raise a plug-in error
 * itself.
 */
let tellPlugin: (id: string, code: number, message: string) => void;
let services: LiveServices;
const setBeautyStyle = vi.fn();
let getUserClientConf: Mock;
let saveUserClientConf: Mock;

/**
 * Starts with an empty `picture`, so a test that creates effects twice sees only what the second
 * ones have drawn.
 */
function createEffects(): LiveEffects {
  picture = {};
  const setParameter = (text: string) => void Object.assign(picture, JSON.parse(text));
  const engine = {
    initPluginManager() {},
    setPluginCallback: (callback: typeof tellPlugin) => void (tellPlugin = callback),
    addPlugin() {},
    getPluginList: () => [{ id: 'fu-mac', enable() {}, setParameter }],
    setBeautyStyle,
  };
  return new LiveEffects(engine as unknown as AvEngine, services);
}

beforeEach(() => {
  // An empty record is an account without settings. Tests that need others override it once,
  // before they start the effects.
  getUserClientConf = vi.spyOn(liveCommands, 'getUserClientConf').mockResolvedValue({});
  saveUserClientConf = vi.spyOn(liveCommands, 'saveUserClientConf').mockResolvedValue({});
  vi.spyOn(liveCommands, 'clearUserClientConf').mockResolvedValue({});
  ({ services } = openLive({ services: { uploads: { store: async () => '' } } }));
  // Every file counts as a readable picture unless a test replaces this stub, since `readablePath`
  // judges a file by whether it can be decoded.
  vi.stubGlobal('createImageBitmap', async () => ({ close() {} }));
  vi.spyOn(publicClassIpc, 'getStaticFilePath').mockImplementation((name) => `/p/${name}`);
  // One answer serves all requests: as a folder it lists `17_upload.png` and drops `u_1` for its
  // missing extension, and as the reply to `fileExistsSync` it is truthy, so pictures of the
  // account count as present.
  vi.spyOn(publicClassIpc, 'request').mockReturnValue({ files: ['17_upload.png', 'u_1'], filePath: '/b/' });
  return () => void vi.restoreAllMocks();
});

// The first row is 70% of 60, 30 and 50. In the second, 50 adds half of the 58 that the template
// leaves. A template at 0 counts as none, so the third row keeps the plain 50.
test.each([
  [{ ziran: 70 }, { face_smooth: 42, face_tone: 21, cheek_slim: 35, lut: 0 }],
  [{ ziran: 70, 'beauty.param.face_smooth': 50 }, { face_smooth: 71 }],
  [
    { ziran: 0, 'beauty.param.face_smooth': 50 },
    { face_smooth: 50, face_tone: 0 },
  ],
  [{ [FILTER]: 30 }, { lut: 30 }],
])('%j gives %j', (strengths, parameters) => {
  const expected = Object.entries(parameters).map(([name, value]) => [`beauty.param.${name}`, value]);
  expect(parametersOf(strengths as Record<string, number>)).toMatchObject(Object.fromEntries(expected));
});

test('strengths come back as they were stored; wrong ones are left out', () => {
  expect(readBeauty()).toBeUndefined();
  const strengths = { qingxin: 55, 'beauty.param.hairline': 10, [FILTER]: 40 };
  storeBeauty(strengths);
  expect(readBeauty()).toEqual(strengths);
  // 900 is held to 100, the text in place of a record yields no strength, and the unknown group
  // `a` is passed over because reading follows `BEAUTY_GROUPS`.
  LocalStore.setData({ beautyConfig: { COMPREHENSIVE_BEAUTY: { ziran: { data: 900 }, tianku: 'x' }, a: 1 } });
  expect(readBeauty()).toEqual({ ziran: 100 });
});

test('a live begins with the background and beauty of the last one', async () => {
  LocalStore.setData({ virtualBgState: '17_upload.png', isUseBeauty: true });
  storeBeauty({ ziran: 100 });
  expect(await createEffects().start()).toBe(true);
  expect(picture).toMatchObject({
    'segmentation.enable': 1,
    'segmentation.bg_img_path': '/b/17_upload.png',
    'beauty.param.face_smooth': 60,
  });
});

test('a lost picture is told, and never applied', async () => {
  // A key is looked up among the listed pictures and never joined to a folder unchecked, so this
  // one leads to no path at all.
  LocalStore.setData({ virtualBgState: '../../secret.png' });
  const effects = createEffects();
  expect(await effects.start()).toBe(false);
  expect([effects.background, picture['segmentation.enable']]).toEqual(['', undefined]);
  await effects.setBackground('falsification');
  expect(await effects.setBackground('18_upload.png')).toBe('lost');
  // `18_upload.png` was lost because no folder lists it; now a listed file can't be decoded. Both
  // must leave the earlier background in place.
  vi.stubGlobal('createImageBitmap', () => Promise.reject(new Error('No picture')));
  expect(await effects.setBackground('17_upload.png')).toBe('lost');
  expect([effects.background, picture['segmentation.virtualbackground']]).toEqual(['falsification', true]);
});

test('an account that holds nothing yet keeps what is chosen', async () => {
  useBeautyModule().abvbUserConfig = true;
  // The server may answer null for an account without a record; `read` has to treat that like an
  // empty one.
  getUserClientConf.mockResolvedValueOnce(null);
  const effects = createEffects();
  await effects.start();
  await effects.setBackground('falsification');
  const background_info = JSON.stringify({ use_background: 'falsification' });
  expect(saveUserClientConf).toHaveBeenCalledWith({ background_info });
});

test('a picture of the account that is not on this computer is fetched, unless another choice is quicker', async () => {
  let arrive = () => {};
  // No picture file exists here, and the folder request yields text instead of a listing, so
  // `computerPictures` is empty and only a download could bring the picture.
  vi.mocked(publicClassIpc.request).mockImplementation((...[name]) => name !== 'fileExistsSync' && '/b/');
  vi.stubGlobal('fetch', async (address: string) => {
    // Holds the download open until the test calls `arrive`, and then answers 404, so the picture
    // stays lost.
    if (address.endsWith('gone')) await new Promise<void>((resolve) => (arrive = resolve));
    return new Response('', { status: address.endsWith('gone') ? 404 : 200 });
  });
  LocalStore.setData({ virtualBgState: '17' });
  useBeautyModule().abvbUserConfig = true;
  getUserClientConf.mockResolvedValueOnce({
    background_info: { use_background: '17', file_list: [{ upload_time: '17', img_url: 'https://a/gone' }] },
  });
  const effects = createEffects();
  const start = effects.start();
  // Initialisation has to finish while the download is still pending; otherwise a slow picture
  // would hold up the teacher's other choices.
  await vi.waitFor(() => expect(useBeautyModule().beautyFinishInit).toBe(true));
  expect(backgroundPictures().at(-1)).toMatchObject({ key: '17', isOwn: true, isLost: true });
  expect(await effects.setBackground('falsification')).toBe('shown');
  arrive();
  // `start` still gives true: the picture it waited for is lost, but the teacher has chosen
  // another meanwhile, and that one stays.
  expect([await start, effects.background]).toEqual([true, 'falsification']);

  const again = effects.setBackground('17');
  // Lets the second request begin first, so that `arrive` is the resolver of this download and not
  // the spent one of the first.
  await new Promise((resolve) => setTimeout(resolve));
  arrive();
  expect([await again, effects.background]).toEqual(['lost', 'falsification']);
});

test('a background that was removed during its upload does not come back to the account', async () => {
  useBeautyModule().abvbUserConfig = true;
  const { account } = createEffects();
  // The check at the top of the second round covers the first: with no entry in the map, the
  // upload ends without a save. With an entry for 17, exactly one save follows.
  for (const uploadBgMap of [{}, { 17: {} }]) {
    expect(saveUserClientConf).not.toHaveBeenCalled();
    Object.assign(useBeautyModule(), { uploadBgMap });
    await account.addPicture('17', new File([], 'a.png'));
  }
  expect(saveUserClientConf).toHaveBeenCalledOnce();
});

test('effects that break off in the live are told, and the basic beauty takes their place', async () => {
  const effects = createEffects();
  const tellLost = vi.fn();
  effects.on('lost', tellLost);
  await effects.start();
  expect(setBeautyStyle).not.toHaveBeenCalled();
  tellPlugin('fu-mac', -4, '');
  // The plug-in may repeat an error; the second one must not tell the teacher again.
  tellPlugin('fu-mac', -4, '');
  expect([useBeautyModule().advancedBeauty, setBeautyStyle.mock.lastCall]).toEqual([false, [1, 5, 5, 0]]);
  expect(tellLost).toHaveBeenCalledOnce();
});

test('the basic beauty begins with the usual levels whenever it is switched on', () => {
  const effects = createEffects();
  // Levels that differ from the usual 5 show that switching on resets them and doesn't restore 9
  // and 2.
  Object.assign(useStatusBarModule().beautyState, { beauty: 9, white: 2 });
  effects.switchBasicBeauty(false);
  effects.switchBasicBeauty(true);
  expect(setBeautyStyle.mock.calls.slice(-2)).toEqual([
    [1, 0, 0, 0],
    [1, 5, 5, 0],
  ]);
});

test.each([
  [true, { advancedBeauty: false, crashDisabeFlag: true }, {}],
  [false, { advancedBeauty: true, crashDisabeFlag: false }, { 'segmentation.virtualbackground': true }],
])(
  'after a crash nothing is drawn before the teacher says whether to do without: %s',
  async (answer, state, drawn) => {
    LocalStore.setData({ isCrashPublicClass: true, virtualBgState: 'falsification' });
    // Replaced as soon as the question is asked. Nothing is awaited between `start` and `decide`,
    // so `start` has to ask synchronously, or this empty function would take the answer and the
    // promise would stay open.
    let decide = (_isWithout: boolean) => {};
    services.notices.isConfirmed = () => new Promise((resolve) => (decide = resolve));
    const start = createEffects().start();
    const beauty = useBeautyModule();
    expect([beauty.adviceFinished, picture]).toEqual([false, {}]);
    decide(answer);
    expect(await start).toBe(true);
    expect(beauty).toMatchObject({ adviceFinished: true, ...state });
    expect(picture).toMatchObject(drawn);
    // Needed for the first row, where matching against `{}` would accept any parameters: without
    // advanced beauty the plug-in must have received nothing.
    expect(Object.keys(picture).length > 0).toBe(beauty.advancedBeauty);
  },
);

test('settings of the account take the place of this computer’s, unless the server is silent', async () => {
  useBeautyModule().abvbUserConfig = true;
  LocalStore.setData({ virtualBgState: '17_upload.png' });
  // Beauty comes as JSON text and the background as a record, since `recordOf` takes both. The
  // bare number for `hairline` yields no strength, and `../1` is dropped because a picture's key
  // must consist of digits.
  getUserClientConf.mockResolvedValueOnce({
    beauty_conf_info: '{"SKIN_BEAUTY":{"beauty.param.hairline":1,"beauty.param.face_tone":{"data":30}}}',
    background_info: { use_background: 'falsification', file_list: [{ upload_time: '../1', img_url: 'x' }] },
  });
  const effects = createEffects();
  await effects.start();
  expect(picture).toMatchObject({ 'segmentation.virtualbackground': true, 'beauty.param.face_tone': 30 });
  expect(useBeautyModule().uploadBgMap).toEqual({});
  await effects.setBackground('');
  expect(saveUserClientConf).toHaveBeenCalledWith({ background_info: '{"use_background":""}' });

  // The account's answer has overwritten the local background, so it is set again before the
  // failing load shows that this computer's choice remains.
  LocalStore.setData({ virtualBgState: '17_upload.png' });
  getUserClientConf.mockRejectedValueOnce(new Error('down'));
  await createEffects().start();
  expect(picture).toMatchObject({ 'segmentation.bg_img_path': '/b/17_upload.png' });
});

test('settings of the account that come late change what the teacher has not chosen since', async () => {
  vi.useFakeTimers();
  useBeautyModule().abvbUserConfig = true;
  LocalStore.setData({ virtualBgState: '17_upload.png' });
  // The first silence meets `load` and the second the first attempt of `catchUp`; only the third
  // request brings the settings.
  getUserClientConf
    .mockRejectedValueOnce(SILENT)
    .mockRejectedValueOnce(SILENT)
    .mockResolvedValue({
      beauty_conf_info: '{"SKIN_BEAUTY":{"beauty.param.face_tone":{"data":30}}}',
      background_info: { use_background: '', file_list: [{ upload_time: '18', img_url: 'x' }] },
    });
  const effects = createEffects();
  expect([await effects.start(), picture['segmentation.bg_img_path']]).toEqual([true, '/b/17_upload.png']);
  await effects.setBackground('falsification');
  expect(saveUserClientConf).toHaveBeenCalledWith({ background_info: '{"use_background":"falsification"}' });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(picture).toMatchObject({ 'segmentation.virtualbackground': true, 'beauty.param.face_tone': 30 });
  // The list of pictures is taken over even though the background itself was chosen since: only
  // the choice outweighs the late answer.
  expect([effects.background, Object.keys(useBeautyModule().uploadBgMap)]).toEqual(['falsification', ['18']]);
  vi.useRealTimers();
});

test('settings of the account that come late take away neither background nor beauty that is shown', async () => {
  vi.useFakeTimers();
  useBeautyModule().abvbUserConfig = true;
  // Neither was changed after the entry, so what protects them here is that they are already in
  // use when the answer comes late.
  LocalStore.setData({ virtualBgState: 'falsification', isUseBeauty: true });
  getUserClientConf
    .mockRejectedValueOnce(SILENT)
    .mockResolvedValue({ background_info: { use_background: '' } });
  const effects = createEffects();
  await effects.start();
  await vi.advanceTimersByTimeAsync(60_000);
  // Shows that the late answer was really processed; without it the checks below would also pass
  // if no settings had ever arrived.
  expect(effects.account.isAwaited).toBe(false);
  expect([effects.background, picture['segmentation.enable']]).toEqual(['falsification', 1]);
  expect(effects.isBeautyOn).toBe(true);
  vi.useRealTimers();
});
