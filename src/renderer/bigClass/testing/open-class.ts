/*
 * Builds the classroom page on fake services, so that composables and views run without a server
 * or channels. `openClass` makes a fresh pinia the active one, puts the user and the lesson's
 * state into it, and only then creates the services and the page. The fakes ask the active pinia
 * for the user when they are called, so they answer for the class that was opened last. A sent
 * message is kept in `sent` and answered by events a microtask later; `receive` plays one from
 * somebody else.
 */
import { createPinia, setActivePinia } from 'pinia';
import { bigClassIpc } from '@classroom/bridge';
import type { ClassMessage } from '@classroom/constants';
import {
  useOperateAuthModule,
  usePersonalInfoModule,
  useRootStore,
  type UserListAnswer,
} from '@classroom/store';
import type { MemberRecord, RoleCode } from '@common/records';
import {
  isOwnRoleStaff,
  isOwnRoleStudent,
  isOwnRoleTeacher,
  RoleConstants,
  type LessonState,
} from '@foundation/constants';
import { createPage } from '@foundation/page';
import type { FakeShellOptions } from '@foundation/testing/fake-shell';
import { enterView, setPageStage, type Answers } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import type { ClassroomPage } from '../page';
import type { ServicesRoot } from '../services/services-root';

export const OWN_ID = 'me';

/** A student who is here and off the podium. */
export const member = (user_id: string, fields: Partial<MemberRecord> = {}) =>
  ({
    user_id,
    user_name: user_id,
    role: 1,
    is_assistant: 0,
    is_online: 1,
    on_platform: 0,
    ...fields,
  }) as MemberRecord;

/** The members' list as the server gives it. */
export function listOf(members: MemberRecord[]): UserListAnswer {
  const idsOf = (isIn: (one: MemberRecord) => unknown) => members.filter(isIn).map(({ user_id }) => user_id);
  // Role 0 is falsy: a teacher is left out of the online and podium lists and stands in
  // `online_teacher_ids` even when he is offline. `listOf([member('a')])` has 'a' in
  // `online_user_ids` and leaves the other three lists empty.
  return {
    user_data: Object.fromEntries(members.map((one) => [one.user_id, one])),
    online_user_ids: idsOf(({ is_online, role }) => is_online && role),
    online_teacher_ids: idsOf(({ role }) => !role),
    platform_user_ids: idsOf(({ on_platform, role }) => on_platform && role),
    board_user_ids: idsOf(({ on_board }) => on_board),
    on_board_detail: {},
  };
}

type AnyEvents = Record<string, any[]>;
type Sent = { type: number; data: any; userId?: string };

/** The class's messages without channels. */
export class FakeMessages extends TinyEventEmitter<AnyEvents> {
  /** Messages of this member, oldest first. */
  sent: Sent[] = [];
  /** The outcome of the next messages. */
  outcome: 'Success' | 'Fail' = 'Success';
  readonly isConnected = true;
  isSending = () => false;

  sentCustomMsg(message: Sent) {
    // Read at the call: changing `outcome` afterwards doesn't touch a message that is already on
    // its way.
    const { outcome } = this;
    this.sent.push(message);
    // The id counts the messages kept so far, 'm1' for the first, so emptying `sent` makes the ids
    // begin again. The own user id comes last and replaces one given in the message.
    const own = { ...message, id: `m${this.sent.length}`, userId: usePersonalInfoModule().getSelfUserId };
    // The caller gets the message back before any event, so it can still begin to listen for the
    // outcome. Listeners of the one type hear it before those of all types.
    queueMicrotask(() => {
      this.emit(`sendCustom${outcome}-${message.type}`, own);
      this.emit(`sendCustom${outcome}`, own);
    });
    return own;
  }

  inOrder(task: () => void): void {
    task();
  }

  /** Another member's message arrives. */
  receive(type: number, data: object, userId = 'other'): void {
    this.hear({ type, data, userId });
  }

  /**
   * Takes the message whole, without an id unless the caller gives one. Only listeners of its type
   * hear it.
   */
  hear(message: Sent): void {
    this.emit(`getCustomMsg-${message.type}`, message);
  }
}

function usualServices() {
  const quorvoMsg = new FakeMessages();
  // Looked up at each call, so a role that changes after the class was opened counts at once.
  const own = () => usePersonalInfoModule();
  return Object.assign(new TinyEventEmitter<AnyEvents>(), {
    quorvoMsg,
    quorvoTim: new TinyEventEmitter<AnyEvents>(),
    quorvoTrtc: Object.assign(new TinyEventEmitter<AnyEvents>(), {
      rtcCloud: Object.assign(new TinyEventEmitter<AnyEvents>(), { off() {} }),
    }),
    quorvoBoard: undefined as unknown,
    courseManage: Object.assign(new TinyEventEmitter<AnyEvents>(), {
      // `onSent` has the id before the outcome is known. The events come next, and only then does
      // the caller's `await` go on with true or false.
      async sendLessonParamsByIm(message: ClassMessage, onSent?: (id: string) => void) {
        const { id } = quorvoMsg.sentCustomMsg(message);
        onSent?.(id);
        return quorvoMsg.outcome === 'Success';
      },
      getUserList: async () => listOf([]),
      getPlatformNumber: async () => 6,
    }),
    ToolService: {},
    learnReport: {},
    message: {},
    lesson: { getLessonData: () => ({}), changeLocalLessonData() {} },
    log: { recordError: async () => ({}) },
    sensorsLogService: { sentLog() {} },
    user: {
      isStaff: () => isOwnRoleStaff(own().role),
      isTeacherRole: () => isOwnRoleTeacher(own().role),
      isAssistantRole: () => own().role === RoleConstants.ASSISTANT,
      isStudentRole: () => isOwnRoleStudent(own().role),
      isSelf: (userId: string) => userId === own().getSelfUserId,
      getUserInfo: () => own().getUserInfo,
      showUserList: (list: UserListAnswer) => void useOperateAuthModule().initUserList(list),
    },
  });
}

/** Only names that the real services have; what a fake answers may be a part of the real answer. */
type KnownNames<Given> = {
  /**
   * These three names take any value. Elsewhere an unknown service, or an unknown member of a
   * known one, gets the type `never`, so a misspelt fake doesn't compile.
   */
  [Name in keyof Given]: Name extends 'quorvoBoard' | 'initOptions' | 'initRoom'
    ? unknown
    : Name extends keyof ServicesRoot
      ? { [Member in keyof Given[Name]]: Member extends keyof ServicesRoot[Name] ? unknown : never }
      : never;
};

interface ClassOptions<Given> {
  userId?: string;
  role?: RoleCode;
  lessonState?: LessonState;
  /** The fakes that a test needs beyond the usual ones. */
  services?: Given & KnownNames<Given>;
  answers?: Answers;
  shell?: FakeShellOptions;
}

/** The classroom page with fake services: composables run in it as in the real one. */
export function openClass<Given extends object = Record<never, never>>(options: ClassOptions<Given> = {}) {
  const { userId = OWN_ID, role = RoleConstants.TEACHER, lessonState, answers, shell } = options;
  const stage = setPageStage(answers, shell);
  const pinia = createPinia();
  // Has to come before the first store is used: outside a component a store is taken from the
  // active pinia.
  setActivePinia(pinia);
  usePersonalInfoModule().initUserInfo({ user_id: userId, role });
  // Compared with `undefined`, so that a state of 0 is set too.
  if (lessonState !== undefined) useRootStore().commit('setLessonState', lessonState);

  const services = usualServices() as unknown as Record<string, object>;
  for (const [name, fake] of Object.entries<object>(options.services ?? {})) {
    // The test's fake is laid over the usual one in place: `{ user: { isStaff } }` keeps `isSelf`,
    // and the other fakes, which hold `quorvoMsg` itself, still send through the same object. Only
    // own properties are copied, so methods from a class's prototype don't come along. A service
    // without a usual fake, such as the board, is taken as it is.
    const usual = services[name];
    services[name] = usual ? Object.assign(usual, fake) : fake;
  }
  const page = createPage<ClassroomPage>({ ipc: bigClassIpc, services: services as never });
  return {
    ...stage,
    services: services as unknown as ReturnType<typeof usualServices> & Given,
    /** The same for whatever takes the class's services as an argument. */
    root: services as unknown as ServicesRoot,
    messages: services.quorvoMsg as FakeMessages,
    /** For tests that mount a view. */
    plugins: [pinia, page],
    /** Runs a composable inside a mounted view; `leave` unmounts it. */
    enter: <Result>(use: () => Result) => enterView(use, pinia, page),
  };
}
