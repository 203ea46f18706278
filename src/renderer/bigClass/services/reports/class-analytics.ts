import { bigClassIpc } from '@classroom/bridge';
import { usePersonalInfoModule } from '@classroom/store';
import { RoleConstants } from '@foundation/constants';
import { SensorsLog } from '@foundation/reports';

const ROLE_NAMES: Record<number, string> = {
  [RoleConstants.TEACHER]: '老师',
  [RoleConstants.ASSISTANT]: '助教',
};

/** `sensorsLogService`: what people do in the classroom. Events wait until the user is known. */
export class ClassAnalytics extends SensorsLog {
  protected override getLogOpt(): object | null {
    const { getUserInfo: user, role } = usePersonalInfoModule();
    if (!user.user_id) return null;
    const { id, app_id } = bigClassIpc.getLessonData();
    return {
      page_id: 'C#pcclient#bclass#classroompage',
      page_name: '教室页面',
      page_path: 'C端#PCclient#班课#教室页面',
      class_id: id,
      app_id,
      c_user_id: user.real_user_id,
      current_role: ROLE_NAMES[role] ?? 'C端用户',
      page_module: 'PC客户端',
      l_program: 'PCclient',
    };
  }
}
