/*
 * Finds, creates and describes the accounts in `world.data.people`, which is keyed by `unionid`.
 * Sign-up adds a person under a fresh id, later requests find that person through their session,
 * and the record for clients is built from the same entry plus a token.
 */
import type { UserRecord } from '@common/records';
import type { CloudRequest } from '../../contract';
import type { Person } from '../../world/model';
import { forgetUnused } from '../../world/next-run';
import type { World } from '../../world/world';

/** Each change writes everybody down anew, and a program can come as ever new people. */
const FORGET_AFTER_NEWCOMERS = 2000;
/**
 * Counts since the program started; it isn't stored with the world.
 */
let newcomers = 0;

export function askingPerson(world: World, request: CloudRequest): Person {
  const person = world.data.people[request.unionid()];
  // A plain error, no `Refusal`: a login without an account is a broken state, not a mistake of
  // the user.
  if (!person) throw new Error('A session without its person');
  return person;
}

/**
 * Accounts may have an empty phone, so without the check an empty number would find the first of
 * those.
 */
export const personByPhone = (world: World, phone: string): Person | undefined =>
  phone ? Object.values(world.data.people).find((person) => person.phone === phone) : undefined;

/** A new account, usually without a name and a picture, and with nothing to teach. */
export function signUp(
  { data, nextId }: World,
  phone: string,
  profile: Partial<Pick<Person, 'nickname' | 'headimgurl' | 'is_guest'>> = {},
): Person {
  newcomers += 1;
  // Runs at the 2000th, 4000th and so on, before the newcomer is added, so this clearing never
  // sees the new account.
  if (newcomers % FORGET_AFTER_NEWCOMERS === 0) forgetUnused(data);
  const id = nextId();
  const person: Person = {
    unionid: `un_${id}`,
    real_user_id: `u_${id}`,
    openid: '',
    b_user_id: `b_${id}`,
    nickname: '',
    headimgurl: '',
    phone,
    password: '',
    is_teacher: 0,
    is_bind_wx: 0,
    is_set_password: 0,
    ...profile,
  };
  data.people[person.unionid] = person;
  return person;
}

/**
 * Fields are picked one by one, which keeps `password` out of the answer.
 */
export function userRecord(person: Person, token: string): UserRecord {
  const { unionid, openid, nickname, headimgurl, b_user_id, is_teacher, is_bind_wx, is_set_password } =
    person;
  return {
    token,
    unionid,
    openid,
    nickname,
    headimgurl,
    b_user_id,
    phone_number: person.phone,
    is_teacher,
    is_bind_phone: person.phone ? 1 : 0,
    is_bind_wx,
    is_set_password,
  };
}
