export { announceMessage } from './announce-message';
/** Parts of every chat; each room adds its own messages, rights and texts. */

export { DraftField, type DraftPart, type MentionQuery } from './draft-field';
export { KeptDrafts } from './kept-drafts';
export { default as DraftBox } from './DraftBox.vue';
export { default as MessageFrame } from './MessageFrame.vue';
export { default as MessageQuote } from './MessageQuote.vue';
export { default as OutsideFile } from './OutsideFile.vue';
export { default as ReplyLine } from './ReplyLine.vue';
export { talkText } from './texts';
