import { shallowReactive } from 'vue';
import { onePerClass } from '../../one-per-class';

/** Ids of the own questions that run in the room and that the server may not know yet; may be watched. */
export const unstoredQuestions = onePerClass(() => shallowReactive(new Set<string>()));
