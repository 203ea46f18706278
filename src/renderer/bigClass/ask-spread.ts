import { useClassGlobalModule } from '@classroom/store';

/** For each hundred members who are online, and at least once. */
const ASK_SPREAD_MS = 5000;

/**
 * A random delay: what concerns the whole class isn't to make all members ask the server at the same moment. The larger
 * the class, the more time they take.
 */
export const askSpread = (): number =>
  Math.random() * ASK_SPREAD_MS * Math.max(1, useClassGlobalModule().onlineUserIdList.length / 100);
