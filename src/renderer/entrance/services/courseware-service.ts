import { entranceIpc } from '@foundation/bridge';
import { openCloud } from '@foundation/cloud';
import { DriveService, type StorageToken } from '@foundation/courseware';
import { entranceHttp } from './entrance-http';

/** Stand-ins for shop, course and lesson that users without a bound phone send. */
const NO_SHOP = 'appQuorvoBclass01';

/** Read at each use: the user may log in after the service was created. */
const login = () => {
  const { token = '', unionid = '' } = entranceIpc.getLoginData();
  return { token, unionId: unionid };
};

export const createCoursewareService = () =>
  new DriveService({
    cloud: () => openCloud(entranceIpc),
    askToken: () => entranceHttp.get<StorageToken>('other/qv.big_class.class.get_cos_token'),
    folder: () => `big_class/${login().unionId}`,
    log: (record) => entranceIpc.consoleLog(record, 'info'),
    post(command, fields) {
      const { token, unionId: universal_union_id } = login();
      return entranceHttp.post(command, { token, universal_union_id, ...fields });
    },
    lesson: () => ({ app_id: NO_SHOP, class_id: NO_SHOP, lesson_id: NO_SHOP }),
  });
