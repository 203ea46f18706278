/*
 * Takes an incoming form, remembers its id and user type, and raises the flag of its kind. Another
 * type changes only the two remembered values.
 */
import { defineStore } from 'pinia';

const VOTE = 1;
const QUESTIONNAIRE = 2;

/** Which form of a vote or of a questionnaire is open. */
export const useVoteQuestionnaireModule = defineStore('voteQuestionnaire', {
  state: () => ({
    userType: '',
    voteQuestionnaireFormId: undefined as string | undefined,
    isShowVote: false,
    isShowQuestionnaire: false,
  }),
  actions: {
    handleLiveInteractionPC(form: { type: number | string; userType: string; formId: string }) {
      this.userType = form.userType;
      this.voteQuestionnaireFormId = form.formId;
      // `Number` lets 1 and '1' both open the vote.
      if (Number(form.type) === VOTE) this.isShowVote = true;
      if (Number(form.type) === QUESTIONNAIRE) this.isShowQuestionnaire = true;
    },
  },
});
