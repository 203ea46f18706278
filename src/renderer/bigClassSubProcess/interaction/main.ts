/*
 * Starts the discussion's sub window with its name, title and view, and names the fields of three
 * store modules that go with it.
 */
import { startSubWindow } from '../sub-window';
import DiscussionWindow from './DiscussionWindow.vue';
import { discussionText } from './texts';

startSubWindow({
  name: 'bigClassInteraction',
  title: discussionText('title'),
  view: DiscussionWindow,
  state: {
    'shareModules/usersModule': ['users'],
    'shareModules/classGlobalModule': [
      'globalForbidWords',
      'isHttp',
      'onlineUserIdList',
      'onPlatformUserIdList',
      'teacher',
    ],
    'shareModules/personalInfoModule': ['userInfo', 'role'],
  },
});
