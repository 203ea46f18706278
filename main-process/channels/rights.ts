/*
 * Decides for a page, a channel and its values whether a call may go ahead. Each page has a table
 * of rules, laid over a set that all pages share; a channel found in neither is refused. A rule is
 * either plain `true` or a function of the values, usually a test that the window named in them is
 * one the page may steer. Such a test has to look at the same value that the channel's handler
 * uses, otherwise a page could name one window and move another.
 */
import type { MainChannel, RequestChannel } from '@common/channels';
import type { PageName } from '@common/pages';
import { BIG_CLASS_CHILDREN } from '../windows/window-manager';

/**
 * Permissions: which page may call which channel. Pages show content of other people, so each gets the least
 * it needs. A rule can check the values, mostly which window they name.
 */

export type Channel = MainChannel | RequestChannel;
/**
 * `true` allows the channel with any values; a function decides by the values of each call.
 */
type Rule = true | ((values: unknown[]) => boolean);
type Rights = Partial<Record<Channel, Rule>>;

/**
 * Grants the channels without looking at their values, so it suits those that name no window or
 * whose handler checks its input itself.
 */
const all = (...channels: Channel[]): Rights =>
  Object.fromEntries(channels.map((channel) => [channel, true]));

/** The first value is one of these pages. */
const onPage =
  (...pages: PageName[]): Rule =>
  ([page]) =>
    pages.includes(page as PageName);

/** The first value is a record whose field names one of these pages. */
const onField =
  (field: 'name' | 'windowName' | 'key', ...pages: PageName[]): Rule =>
  ([record]) =>
    pages.includes((record as Record<string, PageName> | undefined)?.[field] as PageName);

/**
 * A channel added here is open to every page, including those that only show a picture or a
 * preview.
 */
const EVERYBODY = all(
  'getLocalConfig',
  'getLocale',
  'getStaticFilePath',
  'AskScreenAccess',
  'AskCameraAccess',
  'AskSystemVersion',
  'windowInfo',
  'consoleLog',
  'storeGet',
  'storeSet',
  'storeClear',
  'systemInfo',
  'systemStart',
  'displays',
);

/** Channels by which a room steers its own window. */
function ownWindow(page: PageName): Rights {
  // The handlers of these channels take a record and find the window by its `name`, hence the
  // common rule below.
  const operations: Channel[] = [
    'minimize',
    'restore',
    'maximize',
    'unmaximize',
    'setFullScreen',
    'setAlwaysOnTop',
    'close',
  ];
  // Three shapes of values need three rules: the operations carry `name`, `setWindowBounds`
  // carries `windowName`, and the last two pass the page as first value. For `bigClass`,
  // `minimize` with `{ name: 'publicClass' }` is refused, and so is `minimize` without values.
  return {
    ...Object.fromEntries(operations.map((channel) => [channel, onField('name', page)])),
    setWindowBounds: onField('windowName', page),
    displayWindow: onPage(page),
    focusWindow: onPage(page),
  };
}

/**
 * Lets a page hide its own window but not show it: `['bigClassMemberList', false]` passes, with
 * `true` it fails. A missing second value counts as hiding, as it does in the handler of
 * `displayWindow`.
 */
const hidesItself = (page: PageName): Rights => ({
  displayWindow: ([name, show]) => name === page && !show,
});

/**
 * Order counts within an entry, since a later key replaces an earlier one. `bigClass` takes
 * `focusWindow` from `ownWindow` and then widens it to its children, so that line must stay below
 * the spread.
 */
const PAGE_RIGHTS: Record<PageName, Rights> = {
  entrance: all(
    'createBigClass',
    'createPublicClass',
    'openExternal',
    'resizeWindow',
    'closeClient',
    'reboot',
    'openDebugMenu',
    'checkForUpdate',
    'reportXLog',
    'httpGet',
    'httpPost',
  ),
  bigClass: {
    ...all(
      'createBigClassMemberList',
      'createBigClassInteraction',
      'createBigClassScreenShareWindowSelect',
      'big-class-screen-share-start',
      'makeRoom',
      'openExternal',
      'open',
      'capture',
      'captureSources',
      'canBeControlled',
      'robot',
      'allowRemoteControl',
      'kickedOutTip',
      'updatedAssistantTip',
      'reportXLog',
      'powerStart',
      'powerStop',
      'httpGet',
      'httpPost',
    ),
    ...ownWindow('bigClass'),
    bigClassDisplayWindow: onPage(...BIG_CLASS_CHILDREN),
    alwaysOnTopWindow: onField('key', 'bigClass', ...BIG_CLASS_CHILDREN),
    focusWindow: onPage('bigClass', ...BIG_CLASS_CHILDREN),
  },
  bigClassMemberList: hidesItself('bigClassMemberList'),
  bigClassInteraction: { ...all('openExternal'), ...hidesItself('bigClassInteraction') },
  bigClassScreenShareStatusBar: {
    ...all('big-class-screen-share-quit'),
    bigClassDisplayWindow: onPage(...BIG_CLASS_CHILDREN),
    displayWindow: onPage('bigClassScreenShareStatusBar', 'bigClass'),
    setWindowBounds: onField('windowName', 'bigClassScreenShareStatusBar'),
  },
  bigClassScreenShareWindowSelect: {
    ...all('createBigClassScreenShareStatusBar'),
    bigClassDisplayWindow: onPage('bigClassScreenShareWindowSelect'),
  },
  publicClass: {
    ...all(
      'createImgViewer',
      'openExternal',
      'hidePublicClass',
      'restorePubilcClass',
      'closePublicClass',
      'showImgViewer',
      'registerGetImgViewerId',
      'public-create-h5',
      'getStaticImg',
      'getUserDir',
      'customVirtualPath',
      'removeFile',
      'fileExistsSync',
      'saveImage',
      'saveImageGray',
      'saveOtherImage',
      'readFileAsync',
      'captureSources',
      'checkForUpdate',
      'reportXLog',
      'httpGet',
      'httpPost',
    ),
    ...ownWindow('publicClass'),
  },
  screenCapture: {
    ...all('captureReady', 'captureEntered', 'getCaptureData'),
    close: onField('name', 'screenCapture'),
  },
  imgViewer: all('closeImgViewer'),
  h5Preview: all('top-h5Preview', 'close-h5Preview'),
  shareRecord: all('classPicture', 'recordingUpload'),
};

export function mayCall(page: PageName, channel: string, values: unknown[]): boolean {
  const rights = { ...EVERYBODY, ...PAGE_RIGHTS[page] };
  // Refuses whatever no table lists. Own keys only, because a plain object also inherits names
  // such as `constructor`.
  if (!Object.hasOwn(rights, channel)) return false;
  const rule = rights[channel as Channel];
  return rule === true || Boolean(rule?.(values));
}
