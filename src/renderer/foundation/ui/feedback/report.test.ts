// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { effectScope } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installFakeShell, type FakeShell } from '../../testing/fake-shell';
import { setPageStage } from '../../testing/page-stage';
import { toast } from '../toast/toast';
import type { UploadFile } from './attachments';
import ReportDialog from './ReportDialog.vue';
import { useReport } from './report';

const MEGABYTE = 1024 * 1024;

let shell: FakeShell;
let notices: string[];

beforeEach(() => {
  // Sending is debounced by 1000 ms and one answer takes 5000 ms, so the tests move the clock
  // themselves instead of waiting.
  vi.useFakeTimers();
  shell = installFakeShell();
  notices = [];
  for (const type of ['success', 'warning', 'error'] as const) {
    vi.spyOn(toast, type).mockImplementation((text) => notices.push(`${type}: ${text}`) as never);
  }
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Stores at once, but for files whose name says otherwise. */
const uploadFile: UploadFile = (file, { success, error }) => {
  // A slow file gets neither callback, so its upload stays open for the rest of the test.
  if (file.name.startsWith('slow')) return;
  if (file.name.startsWith('refused')) error(new Error('Refused'));
  else success(`https://store/${file.name}`);
};

/**
 * The effect scope stands in for a component's setup, which useReport needs for whatever it ties
 * to a scope. The default answer has an id, and without one sendReportLog would neither store the
 * report nor ask for its logs.
 */
function report(errorReport = vi.fn().mockResolvedValue({ id: '7' })) {
  const close = vi.fn();
  const props = { reportType: 'big_class', userId: 'u1', uploadFile, errorReport } as const;
  const scope = effectScope();
  return { ...scope.run(() => useReport(props, close))!, errorReport, close, scope };
}

function file(name: string, type = 'image/png', size?: number): File {
  const made = new File([name], name, { type });
  // An own property shadows the read-only size of File, so a 100 MB file costs no memory. The
  // content is the name, so two files of one name also have the same bytes.
  if (size) Object.defineProperty(made, 'size', { value: size });
  return made;
}
const files = (...names: string[]) => names.map((name) => file(name));

/** The press and what it sets off. */
async function press({ send }: { send(): void }): Promise<void> {
  // Advancing by 0 ms lets pending promises settle while the debounce period of 1000 ms stays
  // open.
  send();
  await vi.advanceTimersByTimeAsync(0);
}

test('a report carries ticks, text and files, and has its logs collected', async () => {
  const { questions, text, attachments, errorReport, close, send } = report();
  questions.value = ['No sound', 'No picture'];
  text.value = 'Since noon';
  await attachments.choose([file('a.png'), file('b.mp4', 'video/mp4')]);
  await press({ send });

  const [content, userId, originType] = errorReport.mock.calls[0]!;
  // Ticks come first in report_text and the typed text last; the MIME type decides between
  // image_list and video_list.
  expect(JSON.parse(content)).toEqual({
    report_file: { image_list: ['https://store/a.png'], video_list: ['https://store/b.mp4'] },
    report_text: ['No sound', 'No picture', 'Since noon'],
    log_file: '',
  });
  expect([userId, originType]).toEqual(['u1', 1]);
  expect(shell.settings.unUploadedLogsReports).toMatchObject([{ id: '7', originType: 1 }]);
  expect(shell.sent).toMatchObject([{ channel: 'reportXLog', values: [{ id: '7', originType: 1 }] }]);
  expect(close).toHaveBeenCalledOnce();
});

test('a report that was refused stays in the dialog', async () => {
  const { text, close, send } = report(vi.fn().mockRejectedValue(new Error('Refused')));
  text.value = 'Since noon';
  await press({ send });
  expect(notices).toEqual(['error: 发送失败']);
  // The rejection leaves sendReportLog before it reaches the store or the bridge, and close() is
  // skipped too, so the user can press again with the text still there.
  expect([close.mock.calls.length, text.value, shell.sent]).toEqual([0, 'Since noon', []]);
});

test('a second press while the report is on its way sends nothing more', async () => {
  const errorReport = vi.fn(() => new Promise<{ id?: string }>((done) => setTimeout(() => done({}), 5000)));
  const { text, send } = report(errorReport);
  text.value = 'Since noon';
  await press({ send });
  await press({ send });
  // Ten seconds outlast both the debounce and the answer. A press held back until 1000 ms would
  // still meet the open request, which ends at 5000 ms, and submit() returns at once while loading
  // is true.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(errorReport).toHaveBeenCalledOnce();
});

test.each(['slow.png', 'refused.png'])('nothing is sent with %s still missing', async (name) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { attachments, errorReport, send } = report();
  await attachments.choose(files(name));
  await press({ send });
  expect(notices).toEqual(['warning: 等待文件上传完毕，或重新上传']);
  attachments.remove(attachments.list[0]!);
  expect(errorReport).not.toHaveBeenCalled();
});

test('a file that cannot be read leaves room for the next one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { attachments } = report();
  // Reading the content goes through slice().arrayBuffer(), so a rejection there acts like a
  // folder that was chosen as a file.
  const folder = Object.assign(file('folder'), { slice: () => ({ arrayBuffer: () => Promise.reject() }) });
  await attachments.choose([folder, file('a.png')]);
  expect(attachments.list.map((item) => item.realUrl)).toEqual(['https://store/a.png']);
  expect(notices).toEqual(['warning: 上传失败，请重新上传']);
});

test('there is room for five files', async () => {
  const { attachments } = report();
  await attachments.choose(files('1'));
  // Seven files are offered in all: the first five keep their order and the surplus is dropped
  // without a notice. Only the paste into a full list warns.
  await attachments.choose(files('2', '3', '4', '5', '6', '7'));
  expect(attachments.list.map((item) => item.realUrl.at(-1))).toEqual(['1', '2', '3', '4', '5']);
  expect(notices).toEqual([]);

  const clipboardData = { files: files('8') };
  attachments.paste(Object.assign(new Event('paste'), { clipboardData }) as unknown as ClipboardEvent);
  expect(notices).toEqual(['warning: 已达到资源上限']);
});

// The limits themselves are already too much: 5 * MEGABYTE is refused and one byte less passes. A
// file without a type is measured by the limit for videos.
test.each<[string, File[], string[]]>([
  ['a picture of 5 MB', [file('a', 'image/png', 5 * MEGABYTE)], ['warning: 添加的图片超出 5M']],
  ['a picture just below', [file('a', 'image/png', 5 * MEGABYTE - 1)], []],
  ['any other file of 100 MB', [file('a', '', 100 * MEGABYTE)], ['warning: 添加的视频超过 100M']],
  ['the same content twice', [file('a'), file('a')], ['warning: 您已添加过该图片']],
])('adding %s', async (_name, chosen, expected) => {
  const { attachments } = report();
  await attachments.choose(chosen);
  expect(notices).toEqual(expected);
});

test('a slip on Esc closes only a dialog that holds nothing', async () => {
  setPageStage({ 'common.question': () => ({ alive: ['No sound'] }) });
  const dialog = mount(ReportDialog, { props: { uploadFile, errorReport: vi.fn() } });
  await flushPromises();
  vi.advanceTimersByTime(1);
  const question = document.querySelector<HTMLButtonElement>('[aria-pressed]')!;
  const escape = () =>
    question.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  // The first click ticks the question, so Esc must not discard it; the second click takes the
  // tick away, and the same key then closes the dialog.
  question.click();
  escape();
  expect(dialog.emitted('closeDialog')).toBeUndefined();
  await flushPromises();
  question.click();
  escape();
  expect(dialog.emitted('closeDialog')).toHaveLength(1);
  dialog.unmount();
});
