/** A short list, so that the refusal can be seen and tested. */
const SENSITIVE_WORDS = ['敏感词', '代写作业', '刷单', '赌博'];

export const sensitiveWordsIn = (text: string) => SENSITIVE_WORDS.filter((word) => text.includes(word));
export const hasSensitiveWord = (text: string) => sensitiveWordsIn(text).length > 0;
