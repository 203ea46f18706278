/*
 * Starts the picker's window, handing startSubWindow its view and title and the store fields about
 * the user, the share and the windows already created.
 */
import { startSubWindow } from '../../sub-window';
import { shareWindowText } from '../texts';
import WindowSelect from './WindowSelect.vue';

startSubWindow({
  name: 'bigClassScreenShareWindowSelect',
  title: shareWindowText('windowSelect'),
  view: WindowSelect,
  state: {
    globalModule: ['subWinCreated'],
    'shareModules/personalInfoModule': ['userInfo', 'role'],
    'shareModules/screenShareModule': [
      'isSingleShare',
      'isMultiShare',
      'currentScreenSharingUser',
      'isShareSound',
    ],
  },
});
