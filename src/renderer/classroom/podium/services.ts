import type { Flag, MemberRecord } from '@common/records';
import type { ClassMessage, ClassMessageKind } from '../constants/class-messages';
import { isAssistantMember } from '../store/members';
import type { DropTarget, OnBoardMode } from '../video-drag/board-tiles';

/** 1 student, 2 assistant. */
export type SeatRole = 1 | 2;

/** A custom message as its sender hears of it again. */
export interface SentMessage {
  id: string;
  userId: string;
}

type MessageEvent = `sendCustomSuccess-${ClassMessageKind}` | `sendCustomFail-${ClassMessageKind}`;

/** What the podium needs of the class window's services. Refusals reject with a `msg` for the user. */
export interface PodiumServices {
  courseManage: {
    /** Seats on the podium; commits them too. */
    getPlatformNumber(): Promise<number>;
    updatePlatformState(userId: string, flag: Flag, role: SeatRole): Promise<unknown>;
    updatePlatformStateForOneVsOne(seatedId: string, newId: string): Promise<unknown>;
    checkMicOrCameraAuth(
      userId: string,
      isAllowed: Flag,
      role: SeatRole,
      device: 1,
    ): Promise<{ operation_flag: boolean | Flag; msg: string }>;
    updatePodiumList(
      userId: string,
      role: SeatRole,
      flag: Flag,
      mode: OnBoardMode | undefined,
      dragData: string,
      dragAction: DropTarget | undefined,
    ): Promise<unknown>;
  };
  quorvoMsg: {
    /** Nothing when the message could not be made. Its event comes after the call has returned. */
    sentCustomMsg(message: ClassMessage): SentMessage | undefined;
    on(event: MessageEvent, handler: (answer: SentMessage) => void): () => void;
  };
  quorvoTrtc: {
    switchAnchorRole(): void;
    switchAudienceRole(): void;
    stopLocalPreview(): void;
    stopLocalAudio(): void;
    stopRemoteView(userId: string): void;
  };
}

export type Member = Readonly<MemberRecord>;

export const seatRoleOf = (member: Member): SeatRole => (isAssistantMember(member) ? 2 : 1);

export const isMember = (member?: Partial<Member> | null): member is Member =>
  Boolean(member && Object.keys(member).length > 0);
