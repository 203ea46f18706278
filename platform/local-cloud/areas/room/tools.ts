/*
 * Manages the tools open in a room, with at most one of each kind in the list. Staff open a tool
 * and move it through its states; members poll the list, race for the responder or draw a random
 * student. The unique_key tells one opening from the next, so messages about an earlier one can be
 * recognised. A responder's end by timeout is derived from the clock on reading and is not written
 * back, so code that cares must ask stateOf instead of reading state.
 */
import { isListedTool, RESPONDER_SECONDS, ToolKindConstants as Tools, ToolStates } from '@common/class-tools';
import { isOwnRoleStudent } from '@common/roles';
import type { CloudRequest, CloudServices, Routes } from '../../contract';
import { SECOND } from '../../world/clock';
import type { OpenTool } from '../../world/room-model';
import { badFields, noRight, notThere } from '../support/refusals';
import type { Caller, Access } from './access';

/**
 * Typed as plain numbers so that includes accepts whatever number a request carries.
 */
const KINDS: number[] = Object.values(Tools);
const { CLOSED, OPEN, IN_USE, ENDED } = ToolStates;
const RACING: number[] = [OPEN, IN_USE];
/**
 * In the unit of world.now(), so it can be added to started_at directly.
 */
const RACE_MS = RESPONDER_SECONDS * SECOND;

/** A race ends by itself when nobody answers. */
const stateOf = ({ tools_type, state, started_at }: OpenTool, now: number) =>
  tools_type === Tools.RESPONDER && state === IN_USE && now >= started_at + RACE_MS ? ENDED : state;

/** Two may open the responder at the same moment: the race of either has the same key, also once it runs. */
const isSameRace = (tool: OpenTool | undefined, now: number): tool is OpenTool =>
  tool?.tools_type === Tools.RESPONDER && RACING.includes(stateOf(tool, now));

const closed = () => notThere('工具已关闭，请重新打开', 'This tool was closed; open it again');

function extraData(tool: OpenTool, now: number): object {
  if (tool.tools_type === Tools.RESPONDER) {
    // Rounded up and held at 0: with 2.3 seconds to go members see 3, and an expired race shows 0
    // although its stored state is still in use.
    const left = Math.max(0, Math.ceil((tool.started_at + RACE_MS - now) / SECOND));
    return {
      responded_count: tool.winner ? 1 : 0,
      should_respond_count: tool.should_respond_count,
      left_time: tool.state === IN_USE ? left : 0,
      lesson_user_id: tool.winner?.lesson_user_id ?? '',
      username: tool.winner?.username ?? '',
    };
  }
  if (tool.tools_type === Tools.RANDOM_SELECT) {
    return { rand_list: tool.candidates ?? [], rand_res: tool.chosen ?? null };
  }
  return {};
}

function closeQuestion({ room }: Caller, id: string): void {
  // The id must match, so a late close of an earlier question leaves the current one open.
  if (room.question?.question_id === id) delete room.question;
}

function startSignIn({ room }: Caller, tool: OpenTool): void {
  const { unique_key, operate_user_id, continue_time, started_at } = tool;
  // Setting the tool in use again with the same key must not add a second record, nor lose the
  // names already signed or restart the time.
  if (room.signIns.some((record) => record.unique_key === unique_key)) return;
  // Put at the front, so the sign-in lists run from newest to oldest. The record takes its start
  // from started_at, which the caller must have set before.
  room.signIns.unshift({ unique_key, operate_user_id, continue_time, created_at: started_at, signed: [] });
}

/** Interaction tools: who opened which, the responder's race and the random choice. */
export function toolRoutes({ world }: CloudServices, access: Access): Routes {
  // Finding the first match is enough, because open removes a kind before it adds it again.
  const toolOf = ({ room }: Caller, kind: number) => room.tools.find((tool) => tool.tools_type === kind);

  function close({ room }: Caller, kind: number): void {
    room.tools = room.tools.filter((tool) => tool.tools_type !== kind);
  }

  function open(request: CloudRequest): { unique_key: string } {
    const caller = access.staff(request);
    const kind = request.number('tools_type');
    if (!KINDS.includes(kind)) throw badFields('工具类型无效', 'There is no such tool');
    const replaced = toolOf(caller, kind);
    // Only a responder that is open or still racing is carried over. If it is waiting under k7, a
    // colleague's opening makes a new tool that is again k7; after the race has ended the new tool
    // gets a fresh key.
    const race = isSameRace(replaced, world.now()) ? replaced : undefined;
    // The stored state suffices here, since isSameRace has already ruled out an expired race.
    // Returning now keeps the start time of the running race.
    if (race?.state === IN_USE) return { unique_key: race.unique_key };
    close(caller, kind);
    const tool: OpenTool = {
      tools_type: kind,
      state: OPEN,
      unique_key: race?.unique_key ?? `k${world.nextId()}`,
      operate_user_id: caller.me.user_id,
      continue_time: request.number('continue_time'),
      should_respond_count: 0,
      started_at: world.now(),
    };
    caller.room.tools.push(tool);
    return { unique_key: tool.unique_key };
  }

  return {
    'permission/qv.big_class.permission.operate_permission': (request) => {
      const { me } = access.staff(request);
      return { token: `p${world.nextId()}_${me.user_id}` };
    },
    'tools/qv.big_class.tools.add': open,

    'tools/qv.big_class.tools.update_state': (request) => {
      const caller = access.staff(request);
      const kind = request.number('tools_type');
      const state = request.number('state');
      const tool = toolOf(caller, kind);
      // For this kind the sent key is a question id, so it has to be handled before the comparison
      // with the tool's own key. The tool list is left as it is.
      if (kind === Tools.ANSWER_MACHINE && state === CLOSED) {
        closeQuestion(caller, request.text('unique_key'));
        return {};
      }
      const key = request.text('unique_key');
      // False when no tool is there or no key was sent; such requests are taken to mean the
      // current tool. If k5 was replaced by k9, an end sent for k5 is ignored.
      const isReplaced = Boolean(tool && key && key !== tool.unique_key);
      // A late end of a replaced tool must not end its successor. Only the award list's opener knows its key.
      if (isReplaced && (state === ENDED || state === CLOSED) && kind !== Tools.RANK_LIST) return {};
      if (state === CLOSED) {
        close(caller, kind);
        return {};
      }
      // Ending a tool that is already gone counts as done, while any other state needs an existing
      // tool. CLOSED has returned by now.
      if (!tool && state !== ENDED) throw closed();
      if (!tool) return {};
      // Of two sign-ins that began at the same moment, this one goes on.
      if (kind === Tools.ATTENDANCE && state === IN_USE && key) {
        const record = caller.room.signIns.find(({ unique_key }) => unique_key === key);
        const operate_user_id = record?.operate_user_id ?? caller.me.user_id;
        // The key goes onto the tool before startSignIn runs, because sign-in requests find the
        // record through the tool's key. If that record exists, its operator is kept.
        Object.assign(tool, { unique_key: key, operate_user_id });
      }
      tool.state = state;
      tool.should_respond_count = request.number('should_respond_count');
      // A 0 keeps the duration given when the tool was opened.
      tool.continue_time = request.number('continue_time') || tool.continue_time;
      // A winner left from an earlier run would be reported as the one who answered this run.
      if (kind === Tools.RESPONDER) delete tool.winner;
      if (state === IN_USE) {
        // The race's time limit counts from here, not from the opening. It must come before
        // startSignIn, which copies it into the record.
        tool.started_at = world.now();
        if (kind === Tools.ATTENDANCE) startSignIn(caller, tool);
      }
      return {};
    },

    'tools/qv.big_class.tools.select': (request) => {
      const caller = access.caller(request);
      const shown = caller.room.tools.filter(({ tools_type }) => isListedTool(tools_type));
      // States go out as text, and through stateOf, so an expired race is listed as ended without
      // any request having ended it.
      return {
        list: shown.map((tool) => ({
          tools_type: tool.tools_type,
          state: String(stateOf(tool, world.now())),
          unique_key: tool.unique_key,
          operate_user_id: tool.operate_user_id,
          extra_data: extraData(tool, world.now()),
        })),
      };
    },

    'tools/qv.big_class.tools.rob_answer': (request) => {
      const caller = access.caller(request);
      const tool = toolOf(caller, Tools.RESPONDER);
      // Key and time are both checked, so an answer to an earlier race or after the limit fails;
      // without a tool the comparison is false as well.
      const isFirst = tool?.unique_key === request.text('key') && stateOf(tool, world.now()) === IN_USE;
      if (isFirst) {
        tool.winner = { lesson_user_id: caller.me.user_id, username: caller.me.user_name };
        // Ending the race with the first answer makes each later one get is_success 0. Check and
        // change happen without an await between them, so two answers cannot both win.
        tool.state = ENDED;
      }
      return { is_success: isFirst ? 1 : 0 };
    },

    'tools/qv.big_class.tools.rob_pub_answer': (request) => {
      const tool = toolOf(access.caller(request), Tools.RESPONDER);
      // "Nobody was first" would end the next race for everybody.
      if (tool?.unique_key !== request.text('key')) throw closed();
      return { lesson_user_id: tool.winner?.lesson_user_id ?? '', username: tool.winner?.username ?? '' };
    },

    'tools/qv.big_class.tools.choose_rand_user': (request) => {
      const caller = access.caller(request);
      const { me, role } = caller;
      // A student may draw only if he is on the platform and not barred from the board; staff skip
      // this test.
      if (isOwnRoleStudent(role) && (!me.on_platform || me.is_forbid_board)) throw noRight();
      const candidates = request
        .list('user_list')
        .flatMap((entry) => (typeof entry === 'object' && !Array.isArray(entry) ? [entry] : []));
      // With 4 candidates and a random value of 0.6 the index is floor(2.4) = 2. An empty list
      // gives undefined, which is refused below.
      const result = candidates[Math.floor(Math.random() * candidates.length)];
      if (!result) throw badFields('没有可选择的学员', 'There is nobody to choose from');
      const tool = toolOf(caller, Tools.RANDOM_SELECT);
      // With no such tool open the caller still gets his result, but nothing is stored for the
      // others to read through select.
      if (tool) {
        // Only ids are stored, as text; the caller gets the chosen entry back just as it was sent.
        tool.candidates = candidates.map(({ userId }) => ({ userId: String(userId) }));
        tool.chosen = { userId: String(result.userId) };
        tool.state = IN_USE;
      }
      return { result };
    },
  };
}
