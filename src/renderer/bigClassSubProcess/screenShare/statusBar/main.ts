/*
 * Starts the window of the sharer's bar. It hands startSubWindow the view and title, along with
 * the store fields, module by module, that the bar's parts read.
 */
import { startSubWindow } from '../../sub-window';
import { shareWindowText } from '../texts';
import StatusBar from './StatusBar.vue';

startSubWindow({
  name: 'bigClassScreenShareStatusBar',
  title: shareWindowText('statusBar'),
  view: StatusBar,
  state: {
    'shareModules/authModule': ['authObj'],
    'shareModules/personalInfoModule': ['userInfo', 'role'],
    'shareModules/screenShareModule': ['isShareSound'],
    'shareModules/studentModule': ['handsUpList', 'unReadCommentList'],
    'businessModules/statusBarModule': ['online', 'isRoomReached', 'microphoneProblem'],
    globalModule: ['lessonState'],
  },
});
