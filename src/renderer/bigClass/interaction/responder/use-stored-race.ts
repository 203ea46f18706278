import {
  ImCustomMsgKinds as Kinds,
  RESPONDER_SECONDS,
  ToolKindConstants as Tools,
  ToolStates,
} from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { carryOut, untilAccepted } from '@foundation/http';
import { keepStored } from '../../keep-stored';
import { useClassroom } from '../../page';
import { tellRoom } from '../../services/messages/tell-room';
import { tellSilence } from '../../tell-silence';
import type { TeacherRace } from './use-race';

export const { CLOSED, OPEN, IN_USE } = ToolStates;

/** The race as the server keeps it. `latestPress` tells of the press that is carried out whether it is still the last. */
export function useStoredRace(
  { responder, step, canResponseCount, key }: TeacherRace,
  latestPress: () => () => boolean,
) {
  const { services } = useClassroom();
  const store = (state: 0 | 1 | 2, token?: string, race = key()) =>
    services.ToolService.updateToolState(
      Tools.RESPONDER,
      state,
      race,
      canResponseCount.value,
      RESPONDER_SECONDS,
      token,
    );

  async function stored() {
    const { list } = await services.ToolService.getToolState();
    return list.find((tool) => tool.tools_type === Tools.RESPONDER);
  }

  /**
   * The server has begun a race that the room was never told of; only whoever has come back since knows of it. Once
   * this client has learned of it from the server, too, it stays.
   */
  async function takeBack(): Promise<void> {
    const isLatest = latestPress();
    const hasWinner = () => Boolean(responder.value.resultUserId);
    const isWanted = () => isLatest() && responder.value.isOpen && step.value !== 'running' && !hasWinner();
    if (!isWanted() || !(await keepStored(() => store(OPEN), { isWanted }))) return;
    // Its time may have run out meanwhile, without anybody who could answer.
    if (step.value === 'end') useToolsModule().initResponder({ restart: true });
    const data = { action: 'restart', key: key() } as const;
    // It would end a race that a colleague has begun since.
    const isHeld = async () => ((await stored())?.state ?? OPEN) === OPEN;
    void tellRoom(services, { type: Kinds.SHOW_RESPONDER_MSG, data }, { isWanted, isHeld });
  }

  /** Nobody else has heard of the new state yet, so without an answer it can be sent again. */
  async function setState(state: 0 | 1 | 2, token?: string): Promise<void> {
    const race = key();
    let hasStarted = false;
    const onSilence = (failure: unknown) => {
      hasStarted = state === IN_USE;
      tellSilence(failure);
    };
    try {
      const send = () => store(state, token, race);
      // What is closed can't be refused any more. A colleague may have begun the next one since.
      const isClosed = async () => state === CLOSED && (await untilAccepted(stored))?.unique_key !== race;
      await carryOut(send, async () => (await isClosed()) || send(), onSilence);
    } catch (refusal) {
      // The first try may have reached the server.
      if (hasStarted) void takeBack();
      throw refusal;
    }
  }

  return { setState, takeBack };
}
