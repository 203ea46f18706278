/*
 * Runs the rounds of prepared forms, from the teacher's press to the viewers' answers. The state
 * is `studio.forms`, by form id: a round number, whether it has ended, and the answers by user id.
 * An answer is a list of option indexes, for a red packet one sum in fen, and for a draw's winner
 * an empty list. Sending and ending change this state and then post a chat message through `tell`;
 * answering changes the state alone. Nothing here calls `world.changed()`; for presses the page
 * handler does.
 */
import { randomInt, randomUUID } from 'node:crypto';
import { ChatKind } from '@common/live-messages';
import { LIVE_ENDED, type ViewerForm } from '../../../../viewer/wire';
import type { World } from '../../../world/world';
import { timeText } from '../../../world/clock';
import { find } from '../../../world/find';
import type { Live, Person } from '../../../world/model';
import { PRIZES, QUESTIONNAIRES, RED_PACKETS, VOTES, type PreparedForm } from '../../../world/seed/forms';
import { emptyStudio, type SentForm } from '../../../world/studio-model';
import { badFields, notThere, plainRefusal } from '../../support/refusals';
import { addRecord } from '../chat-history';
import type { Studios } from '../studios';
import type { LivePlace } from '../viewers';

/**
 * A draw has no counterpart among the viewers' forms, which is why `seenBy` leaves it out.
 */
type ToolKind = ViewerForm['kind'] | 'prize';

export interface Tool {
  kind: ToolKind;
  forms: PreparedForm[];
  /** Kind of the message that brings a form to the viewers, and of the one that ends it. */
  sent: number;
  ended?: number;
}

export const TOOLS: Record<ToolKind, Tool> = {
  vote: { kind: 'vote', forms: VOTES, sent: ChatKind.vote, ended: ChatKind.voteEnded },
  questionnaire: {
    kind: 'questionnaire',
    forms: QUESTIONNAIRES,
    sent: ChatKind.questionnaire,
    ended: ChatKind.questionnaireEnded,
  },
  prize: { kind: 'prize', forms: PRIZES, sent: ChatKind.lottery },
  red_packet: { kind: 'red_packet', forms: RED_PACKETS, sent: ChatKind.redPacket },
};

/**
 * An answer names a form but not its tool, so this list finds both. The first match wins: form ids
 * have to be unique across all tools.
 */
const PREPARED = Object.values(TOOLS).flatMap((tool) => tool.forms.map((form) => ({ tool, form })));

export const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);
const takenOf = ({ answers }: SentForm) => Object.values(answers).map(([fen = 0]) => fen);

/** Nobody answers any more when the live is over. */
const isOver = ({ state }: Live, { ended }: SentForm) => ended || state === LIVE_ENDED;

/** At least a fen for everybody who comes, and the rest for the last. */
function partOf({ amount = 0, parts = 1 }: PreparedForm, taken: number[]): number {
  const left = amount - sum(taken);
  // How many shares are still to come after this one.
  const others = parts - taken.length - 1;
  // Up to twice the average of what is free once each later share has its fen. For 100 fen in 3
  // parts the first gets 1 to floor(2 * 98 / 3) = 65, which leaves at least 35 for two. The lower
  // bound of 1 matters because `randomInt(0)` throws.
  const most = Math.max(1, Math.floor((2 * (left - others)) / (others + 1)));
  // The last share is the whole remainder, so the shares add up to the amount exactly.
  return others > 0 ? 1 + randomInt(most) : left;
}

/** Votes, questionnaires, draws and red packets: sent by a teacher, answered by the viewers. */
export function createForms(world: World, studios: Studios) {
  // The questions are kept out of the message. A vote gets the options of its first question
  // instead, so a prepared vote must have one.
  function tell(live: Live, person: Person, { questions, ...form }: PreparedForm, kind: number, more = {}) {
    const isVote = kind === ChatKind.vote || kind === ChatKind.voteEnded;
    const content = { ...form, ...(isVote && { form_option: questions![0]!.options }), ...more };
    const record = {
      comment_id: randomUUID().replaceAll('-', ''),
      content_type: kind,
      user_id: person.real_user_id,
      user_type: 1,
      wx_avatar: person.headimgurl,
      wx_nickname: person.nickname,
      user_title: '讲师',
      created_at: timeText(world.now()),
      org_msg_content: JSON.stringify(content),
      more_info: '',
      type: 0,
      is_show: 1,
      show_type: 0,
    };
    addRecord({ studio: (live.studio ??= emptyStudio()) }, record);
    const { app_id, alive_id } = live;
    studios.chat(live, { ...record, ...content, msg_tag: record.comment_id, app_id, alive_id });
  }

  return {
    /** A press that comes twice, or from a page that doesn't know the latest `round`, does nothing. */
    send(live: Live, person: Person, { kind, sent }: Tool, form: PreparedForm, round: number): void {
      const { forms = {}, viewers } = (live.studio ??= emptyStudio());
      const last = find(forms, form.form_id);
      // A form never sent counts as round 0. Two presses with round 0: the first makes it round 1,
      // the second no longer matches. A running form has to end before it can be sent again.
      if ((last?.round ?? 0) !== round || (last && !last.ended)) return;
      const next: SentForm = { round: round + 1, ended: false, answers: {} };
      let more = {};
      if (kind === 'prize') {
        const online = Object.values(viewers).filter((viewer) => viewer.online);
        // `|| 1` keeps `randomInt` from throwing on an empty list. The index is then 0, `winner`
        // is undefined, and the refusal comes before any state has changed.
        const winner = online[randomInt(online.length || 1)];
        if (!winner)
          throw plainRefusal(
            '现在没有观众在线，还不能抽奖',
            'Nobody is watching yet: there is no one to win',
          );
        // A draw is over as soon as it is made, so the next round can follow at once.
        next.ended = true;
        next.answers[winner.user_id] = [];
        more = { winner_id: winner.user_id, winner_name: winner.nickname };
      }
      // Replaces the entry of the last round, and its answers with it.
      live.studio.forms = { ...forms, [form.form_id]: next };
      tell(live, person, form, sent, more);
    },
    end(live: Live, person: Person, { ended }: Tool, form: PreparedForm, round: number): void {
      const running = find(live.studio?.forms ?? {}, form.form_id);
      if (!running || running.ended || running.round !== round || ended === undefined) return;
      running.ended = true;
      tell(live, person, form, ended);
    },

    /** A viewer who answers again keeps his first answer. */
    answer({ live, studio }: LivePlace, userId: string, formId: string, choices: unknown): void {
      const prepared = PREPARED.find(({ form }) => form.form_id === formId);
      const running = find(studio.forms ?? {}, formId);
      if (!prepared || !running) throw notThere('没有这个互动', 'There is no such form');
      // Comes before the check for the end, so somebody who has already answered gets no refusal
      // afterwards.
      if (find(running.answers, userId)) return;
      const { tool, form } = prepared;
      // A red packet has no end message, so `end` leaves it alone and its `ended` means that the
      // last share is gone. If the live stopped first, the general text is used.
      const isTaken = running.ended && tool.kind === 'red_packet';
      if (isOver(live, running)) throw plainRefusal(isTaken ? '红包已被领完' : '已经结束了', 'It is over');
      if (tool.kind === 'red_packet') {
        // No await stands between reading the shares and storing the new one, so two viewers can't
        // be given the same remainder.
        const taken = takenOf(running);
        running.answers[userId] = [partOf(form, taken)];
        // With 2 parts the second taker finds one share taken: 1 + 1 >= 2 ends it.
        running.ended = taken.length + 1 >= (form.parts ?? 1);
        return;
      }
      const questions = form.questions ?? [];
      // `in` tests for an index of the array, so -1 or an index past the end fails. It would
      // accept the text '0', which `Number.isInteger` turns away first.
      const isChosen = ({ options }: { options: string[] }, index: number) =>
        Array.isArray(choices) && Number.isInteger(choices[index]) && choices[index] in options;
      if (!questions.every(isChosen)) throw badFields('请回答每个问题', 'Please answer every question');
      running.answers[userId] = (choices as number[]).slice(0, questions.length);
    },

    /** Forms that this viewer can answer or has answered. */
    seenBy({ live, studio }: LivePlace, userId: string): ViewerForm[] {
      // The order is that of the prepared lists, not of sending.
      return PREPARED.flatMap(({ tool: { kind }, form }): ViewerForm[] => {
        const sent = find(studio.forms ?? {}, form.form_id);
        if (!sent || kind === 'prize') return [];
        const answer = find(sent.answers, userId);
        return [
          {
            form_id: form.form_id,
            kind,
            round: sent.round,
            title: form.form_title,
            description: form.form_desc ?? '',
            questions: form.questions ?? [],
            ended: isOver(live, sent),
            ...(answer && { answer }),
          },
        ];
      });
    },
  };
}

export type Forms = ReturnType<typeof createForms>;
