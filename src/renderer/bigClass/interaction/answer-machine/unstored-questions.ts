import { onePerClass } from '../../one-per-class';

/** Ids of the own questions that run in the room and that the server may not know yet. */
export const unstoredQuestions = onePerClass(() => new Set<string>());
