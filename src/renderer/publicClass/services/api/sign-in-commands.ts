import { eachOf, listOf, numbersOf } from '@common/wire-numbers';
import { ownLive, postSignIn } from './posts';

export interface SignInRecord {
  sign_id: string;
  created_at: string;
  users_count: number;
  state: number;
}

export interface RunningSignIn {
  /** 1: one is running. */
  state: number;
  is_signed_in: number;
  sign: { cutdown: number; type: number; sign_id: string };
}

const readRunning = numbersOf<RunningSignIn>('state');
const live = () => ({ alive_id: ownLive().alive_id });

/** Sign-ins of the live. */
export const signInCommands = {
  /** Gives its id; fails with code 33 when one is running already. */
  lanuchSignIn: (type: number) => postSignIn<string>('publish', { ...live(), type }),
  /** A live that has had none may have no record. */
  lastSignIn: () =>
    postSignIn<RunningSignIn | null>('last', live()).then((last) => last && readRunning(last)),
  getSignHistoryList: () => postSignIn<SignInRecord[]>('records', live()).then(eachOf(numbersOf('state'))),
  getSignHistoryDetail: async (signId: string, pageIndex: number, pageSize: number) => {
    const asked = { sign_id: signId, page_index: pageIndex, page_size: pageSize };
    const answer = await postSignIn<{ list?: object[]; total?: number } | null>('get_users', asked);
    return { list: listOf(answer?.list), total: answer?.total ?? 0 };
  },
  getCurrentSignUserCount: (sign_id: string) =>
    postSignIn<{ users_count: number }>('users_count', { sign_id }),
  forceCloseSign: (sign_id: string) => postSignIn('finish', { sign_id, ...live() }),
};
