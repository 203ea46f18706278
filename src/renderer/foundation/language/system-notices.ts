import en from './en/live-notices';
import zh from './zh/live-notices';

/**
 * Notices that a live room's chat carries in the sender's language. Clients of both languages know them
 * by their exact text, so these texts never change.
 */
const NOTICES = new Set([...Object.values(zh), ...Object.values(en)]);

export const isSystemNotice = (content: string): boolean => NOTICES.has(content);
