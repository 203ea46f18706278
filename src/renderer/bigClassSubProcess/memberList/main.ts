/*
 * Starts the member list's window with its title and view, and names the fields of each store
 * module that make up the state it works with.
 */
import { t } from '@foundation/language';
import { startSubWindow } from '../sub-window';
import MemberListWindow from './MemberListWindow.vue';

startSubWindow({
  name: 'bigClassMemberList',
  title: t('c_memberList'),
  view: MemberListWindow,
  state: {
    'shareModules/usersModule': ['users'],
    'shareModules/classGlobalModule': ['onlineUserIdList', 'teacherIdsList', 'carousel'],
    'shareModules/personalInfoModule': ['userInfo', 'role', 'isMemberListExport'],
    'shareModules/screenShareModule': ['isSingleShare', 'isMultiShare'],
    'shareModules/studentModule': ['handsUpList'],
    globalModule: ['lessonState'],
  },
});
