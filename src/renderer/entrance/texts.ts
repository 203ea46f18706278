import { ownTexts } from '@foundation/language';

/** Texts that only the entrance has and the shared tables lack. */
export const entranceText = ownTexts({
  bindWechatTimeout: { zh: '绑定微信超时，请稍后再试', en: 'Linking WeChat timed out, please try again' },
  driveGuideTitle: { zh: '新增文件盘功能', en: 'Meet your drive' },
  driveGuideText: {
    zh: '你可以在文件盘中管理本人上传的课件，之前在班课中上传的课件都已放到文件盘中啦～',
    en: 'Manage the courseware you upload here. Everything you uploaded in your classes is already inside.',
  },
  passwordLetters: {
    zh: '密码只能包含字母、数字、下划线和点',
    en: 'Only letters, digits, "_" and "." can be used',
  },
  serverSilent: {
    zh: '暂时连接不上服务器，恢复后会自动登录',
    en: 'No connection to the server. You will be logged in when it is back.',
  },
  updateFailed: { zh: '更新失败，请稍后重试', en: 'The update failed, please try again later' },
  updateLater: {
    zh: '新版本已安装，下次启动时生效',
    en: 'The new version is installed and will be used from the next start',
  },
  rights: { zh: '版权所有', en: 'All rights reserved' },
  roomIsOpen: {
    zh: '还有一个教室或直播间开着，请先关闭它',
    en: 'Another room is still open, please close it first',
  },
  driveHint: { zh: '你在班课中使用的文件', en: 'Your files for your classes' },
  startHint: { zh: '先进入直播间，在那里开始直播', en: 'Opens the room; the live starts there' },
  previousMonth: { zh: '上个月', en: 'Previous month' },
  nextMonth: { zh: '下个月', en: 'Next month' },
  noCourses: { zh: '暂无课程', en: 'No courses yet' },
  dropHere: { zh: '松开即可上传到文件盘', en: 'Drop to upload to your drive' },
  dropHint: { zh: '也可以把文件拖到这里', en: 'Or drop files here' },
  interrupted: {
    zh: '上次有文件未上传完成，请重新上传：{names}',
    en: 'Not fully uploaded last time, please upload again: {names}',
  },
  uploadsEnd: {
    zh: '文件正在上传，继续操作会中断上传，确定继续吗？',
    en: 'Files are still being uploaded. Go on and stop the uploads?',
  },
  select: { zh: '选择', en: 'Select' },
  qrCode: { zh: '二维码', en: 'QR code' },
});
