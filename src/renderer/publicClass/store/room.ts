import { defineStore } from 'pinia';
import { steadyNow } from '@common/steady-time';
import { LessonStates } from '@foundation/constants';
import type { RoomInfo } from '../records';

/** Product types of enterprise shops. */
const ENTERPRISE_TYPES = [170, 171];
const HEAT_UNIT = 10_000;
const LARGEST_HEAT = 9999;
/** Kind of live in analytics, by `alive_type`; vertical ones have their own. */
const ANALYTICS_TYPES: Record<string, number> = { 0: 6, 1: 7 };
const VERTICAL_ANALYTICS_TYPE = 4;
const OTHER_ANALYTICS_TYPE = 3;

/** Background of the picture that the viewers see. */
export interface MixBackground {
  type: 'color' | 'background';
  colorVal: string;
  backgroundVal: string;
}

/** A smaller difference is only the time that the answer has taken. */
const LEAST_LEAD_MS = 3000;

export const DEFAULT_BACKGROUND: MixBackground = { type: 'color', colorVal: '#18191f', backgroundVal: '' };

interface RoomState {
  roomInfo: Partial<RoomInfo>;
  /** As it was first loaded: views compare switches with it. */
  originRoomInfo: Partial<RoomInfo>;
  roomInfoReady: boolean;
  /** Milliseconds by which this computer's clock is ahead of the server's. */
  clockLead: number;
  liveHot: number;
  messageTabIndex: number;
  /** Students may apply to come on stage. */
  openStuMeeting: boolean;
  isStreaming: boolean;
  /** The live has ended for good; its stream has begun at least once. */
  roomEnd: boolean;
  hasStartLive: boolean;
  /** This teacher has started the live, or taken it over. */
  theirLive: boolean;
  likeInfo: { isShow: boolean; totalLike: number };
  /** Switches of this shop, set by the server. */
  isInRedPacketGray: boolean;
  isInLotteryGray: boolean;
  isMacOpenDeskAudio: boolean;
  isGrayBeauty: boolean;
  clientUseHighDefinition: boolean;
  /** The background in force. */
  finalType: MixBackground;
  isHasScreenSharingPermission: boolean;
}

function chosen(background: MixBackground, change: Partial<MixBackground>): MixBackground {
  const given = Object.entries(change).filter(([, value]) => value !== undefined && value !== null);
  return { ...background, ...Object.fromEntries(given) };
}

/** The live room, as the server describes it, and what belongs to the room as a whole. */
export const useRoomModule = defineStore('room', {
  state: (): RoomState => ({
    roomInfo: {},
    originRoomInfo: {},
    roomInfoReady: false,
    clockLead: 0,
    liveHot: 0,
    messageTabIndex: 0,
    openStuMeeting: false,
    isStreaming: false,
    roomEnd: false,
    hasStartLive: false,
    theirLive: false,
    likeInfo: { isShow: false, totalLike: 0 },
    isInRedPacketGray: false,
    isInLotteryGray: false,
    isMacOpenDeskAudio: false,
    isGrayBeauty: false,
    clientUseHighDefinition: false,
    finalType: { ...DEFAULT_BACKGROUND },
    isHasScreenSharingPermission: true,
  }),
  getters: {
    isLiveDataReady: ({ roomInfo }) => Boolean(roomInfo.room_id),
    streamPushing: ({ roomInfo }) => roomInfo.push_state === 1,
    isEnterprise: ({ roomInfo }) => ENTERPRISE_TYPES.includes(Number(roomInfo.app_version_type)),
    isSmartCampus: ({ roomInfo }) => roomInfo.is_smart_campus === 1,
    isMainTeacher: ({ roomInfo }) => !roomInfo.main_user_id || roomInfo.main_user_id === roomInfo.user_id,
    isRoundTable: ({ roomInfo }) => roomInfo.is_round_table_on === 1,
    isHost: ({ roomInfo }) =>
      Boolean(roomInfo.user_id) && roomInfo.user_id === roomInfo.round_table_main_user_id,
    /** Of a round table; other lives have none. */
    noHost(): boolean {
      return this.isRoundTable && this.roomInfo.round_table_main_user_id === '';
    },
    /** Whether this teacher may change the quality of the stream. */
    qualitySwitch(): boolean {
      return !this.isRoundTable || this.isHost;
    },
    /** As it is shown: in ten thousands above ten thousand. */
    getLiveHot({ liveHot }): number | string {
      if (liveHot > LARGEST_HEAT * HEAT_UNIT) return `${LARGEST_HEAT}w`;
      return liveHot < HEAT_UNIT ? liveHot : `${(Math.floor(liveHot / (HEAT_UNIT / 10)) / 10).toFixed(1)}w`;
    },
    AliveTypeRepoint: ({ roomInfo }) =>
      roomInfo.alive_mode === 1
        ? VERTICAL_ANALYTICS_TYPE
        : (ANALYTICS_TYPES[String(roomInfo.alive_type)] ?? OTHER_ANALYTICS_TYPE),
  },
  actions: {
    /** `answeredAt`: when the server's answer came, by this computer's clock. */
    setRoomInfo(record: Partial<RoomInfo>, answeredAt = steadyNow()) {
      this.roomInfo = record;
      this.isStreaming = this.streamPushing;
      this.roomEnd = record.alive_state_num === LessonStates.AFTER_CLASS;
      const lead = answeredAt - Number(record.now_at) * 1000;
      this.clockLead = Math.abs(lead) >= LEAST_LEAD_MS ? lead : 0;
    },
    /** Viewers get nothing. A start after a pause takes the live from nobody. */
    goOffAir() {
      this.isStreaming = false;
      Object.assign(this.roomInfo, { push_state: 0, main_teacher: '', main_user_id: '' });
    },
    /** Takes over the presenter's name and id, where they are given. */
    setTeacherInfo({ main_teacher, main_user_id }: Partial<RoomInfo>) {
      if (main_teacher !== undefined) this.roomInfo.main_teacher = main_teacher;
      if (main_user_id !== undefined) this.roomInfo.main_user_id = main_user_id;
    },
    setOperationSwitch<Key extends keyof RoomInfo>({ key, value }: { key: Key; value: RoomInfo[Key] }) {
      (this.roomInfo as Partial<RoomInfo>)[key] = value;
    },
    /** Figures come late and out of order: the heat never falls. */
    setLiveHot(heat: number) {
      this.liveHot = Math.max(this.liveHot, heat);
    },
    setFinalType(change: Partial<MixBackground>) {
      this.finalType = chosen(this.finalType, change);
    },
  },
});
