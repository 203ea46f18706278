/*
 * Holds the Chinese and English wording that the main process shows by itself, and picks one set
 * by the language in the store. The language is read at each call, so a caller that keeps the
 * result also keeps its language.
 */
import type { LocalStore } from './settings/local-store';

/** Texts that the main process itself shows to the user. */
const TEXTS = {
  zh: {
    title: '提示',
    ok: '确定',
    crashed: '发生了意外错误，请重新打开Brinvo助手',
    reopened: '发生了意外错误，Brinvo助手已重新打开',
    updateFailed: '新版本 {version} 未能启动，已为您打开当前版本',
    notSaved:
      '设置和未发送的文字暂时无法保存，磁盘可能已满。请清理磁盘空间，之后会自动保存；在此之前请不要关闭软件',
    pageHangs: '页面没有响应，您可以继续等待，或重新加载页面',
    uploadsEnd: '文件正在上传，关闭后上传会中断',
    closeAnyway: '仍要关闭',
    cancel: '取消',
    wait: '继续等待',
    reload: '重新加载',
    notOpened: '无法打开系统浏览器，请自行访问：',
    otherWindows: '其他窗口…',
  },
  en: {
    title: 'Note',
    ok: 'OK',
    crashed: 'Something went wrong. Please open the client again.',
    reopened: 'Something went wrong. The client has been opened again.',
    updateFailed: 'Version {version} could not be started. This is the version before it.',
    notSaved:
      'Your settings and unsent texts can’t be saved; the disk may be full. Please free some space: they are then saved by themselves. Until then, keep the client open.',
    pageHangs: 'The page is not responding. You can wait or load it again.',
    uploadsEnd: 'Files are still being uploaded. Closing stops the uploads.',
    closeAnyway: 'Close anyway',
    cancel: 'Cancel',
    wait: 'Wait',
    reload: 'Reload',
    notOpened: 'No browser could be opened. Please visit this address yourself:',
    otherWindows: 'Other windows…',
  },
};

/**
 * The Chinese texts give the return type, so a key that is missing in the English ones doesn't
 * compile here. Placeholders such as `{version}` are left for the caller to fill.
 */
export function textsOf(store: LocalStore): (typeof TEXTS)['zh'] {
  // Chinese, as long as no language is stored.
  return TEXTS[store.getSingleData('language') ?? 'zh'];
}
