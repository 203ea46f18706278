/*
 * Runs one question at a time for a room: the teaching side starts and stops it, students commit
 * answers, and pages that enter fetch it again. The question with its answers lives in
 * `room.question`, and a start with a new id replaces both. The time left is worked out from the
 * starting time and the world's clock on each request, so no timer is needed. Whether an answer is
 * right is decided here on commit.
 */
import { isOwnRoleStudent } from '@common/roles';
import type { CloudRequest, CloudServices, Routes } from '../../contract';
import { SECOND } from '../../world/clock';
import type { Question } from '../../world/room-model';
import { badFields } from '../support/refusals';
import type { Access } from './access';

const texts = (request: CloudRequest, name: string) => request.list(name).map(String);

/**
 * Compares without regard to order: ['B', 'A'] and ['A', 'B'] both become 'A,B'. The copies
 * matter, as sort would otherwise reorder the stored arrays.
 */
const isSame = (one: string[], other: string[]) => [...one].sort().join() === [...other].sort().join();

/** The answer machine. */
export function questionRoutes({ world }: CloudServices, access: Access): Routes {
  // Whole seconds, capped at the time allowed: with 60 allowed, 20.7 seconds give 20 and 61 give
  // 60. So the time left never falls below 0 through waiting.
  const timeUsed = (question: Question) =>
    Math.min(question.left_time, Math.floor((world.now() - question.started_at) / SECOND));

  return {
    'course/qv.big_class.lesson_question.start': (request) => {
      const { room } = access.staff(request);
      const question_id = request.text('question_id');
      // Asked again after a lost answer: the students' answers since then stay.
      if (room.question?.question_id === question_id) return {};
      room.question = {
        question_id,
        question_type: request.number('question_type'),
        question_item: texts(request, 'question_item'),
        right_answer: texts(request, 'right_answer'),
        online_user_ids: texts(request, 'online_user_ids'),
        left_time: request.number('left_time'),
        started_at: world.now(),
        answers: [],
        is_finished: 0,
      };
      return {};
    },

    'course/qv.big_class.lesson_question.stop': (request) => {
      const { question } = access.staff(request).room;
      // A late stop for an earlier question leaves the current one running and still succeeds.
      if (question?.question_id === request.text('question_id')) question.is_finished = 1;
      return {};
    },

    'course/qv.big_class.lesson_question.commit': (request) => {
      const caller = access.caller(request);
      const { question } = caller.room;
      // The id is compared too, so an answer meant for a replaced question doesn't end up in the
      // new one.
      if (!question || question.is_finished || question.question_id !== request.text('question_id')) {
        throw badFields('答题已结束', 'This question is closed');
      }
      const { user_id } = access.target(caller, request.text('student_id'));
      // As the clients do: the first answer counts, and the sender's own verdict does not.
      if (question.answers.some((answer) => answer.user_id === user_id)) return {};
      // Whatever else his client sends would be loaded by all who enter.
      const given = texts(request, 'answer');
      // Filtering the question's own items drops unknown and repeated ones: with items A and B,
      // the answer ['B', 'X', 'B'] is stored as ['B'].
      const answer = question.question_item.filter((item) => given.includes(item));
      const is_right = isSame(answer, question.right_answer) ? 1 : 0;
      question.answers.push({ user_id, answer, is_right, time_used: timeUsed(question) });
      return {};
    },

    // Once it is over only the teaching side has it, until its results are closed.
    'course/qv.big_class.lesson_question.get_new': (request) => {
      const { room, role } = access.caller(request);
      const { question } = room;
      const left = question ? question.left_time - timeUsed(question) : 0;
      // An empty object stands for no question. For students it also hides one that was stopped or
      // has run out, while staff still get it with 0 seconds left.
      if (!question || (isOwnRoleStudent(role) && (question.is_finished || left <= 0))) return {};
      const { question_id, question_type, question_item, right_answer, online_user_ids, answers } = question;
      return {
        question_id,
        question_type,
        answer_items: Object.fromEntries(question_item.map((item) => [item, 1])),
        right_answer,
        online_user_ids,
        time_used: timeUsed(question),
        left_time: left,
        is_finished: question.is_finished,
        list: answers,
      };
    },
  };
}
