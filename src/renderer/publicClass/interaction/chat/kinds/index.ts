import type { Component } from 'vue';
import { ChatKind } from '@common/live-messages';
import { NOTICE_KINDS } from '../chat-row';
import AudioKind from './AudioKind.vue';
import FileKind from './FileKind.vue';
import FormKind from './FormKind.vue';
import NoticeKind from './NoticeKind.vue';
import OfferKind from './OfferKind.vue';
import PictureKind from './PictureKind.vue';
import PositionKind from './PositionKind.vue';
import AnnouncedLiveKind from './AnnouncedLiveKind.vue';
import TextKind from './TextKind.vue';
import VideoKind from './VideoKind.vue';

/** The content of a message's bubble, by kind; each component gets the message as `row`. */
export const MESSAGE_VIEWS: Readonly<Record<number, Component>> = {
  [ChatKind.text]: TextKind,
  [ChatKind.picture]: PictureKind,
  [ChatKind.voice]: AudioKind,
  [ChatKind.file]: FileKind,
  [ChatKind.audio]: AudioKind,
  [ChatKind.video]: VideoKind,
  [ChatKind.goods]: OfferKind,
  [ChatKind.card]: OfferKind,
  [ChatKind.coupon]: OfferKind,
  [ChatKind.livePreview]: AnnouncedLiveKind,
  [ChatKind.position]: PositionKind,
  [ChatKind.vote]: FormKind,
  [ChatKind.questionnaire]: FormKind,
  [ChatKind.redPacket]: FormKind,
};

/** Lines between the messages, without an author. */
export const NOTICE_VIEWS: Readonly<Record<number, Component>> = Object.fromEntries(
  NOTICE_KINDS.map((kind) => [kind, NoticeKind]),
);
