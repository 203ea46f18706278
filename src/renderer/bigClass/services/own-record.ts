import { usePersonalInfoModule } from '@classroom/store';
import type { OwnRecord } from '@classroom/store/members';

/** Short names of the own record's fields; every other name stands for itself. */
const FIELDS = {
  userId: 'user_id',
  userName: 'user_name',
  lessonState: 'lesson_state',
  realUserId: 'real_user_id',
  currentTime: 'current_time',
  actualStartTime: 'actual_start_time',
  globalForbidWords: 'global_forbid_words',
  isHiddenVideo: 'is_hidden_video',
  isAssistant: 'is_assistant',
} as const;

type Shorts = typeof FIELDS;
type FieldOf<Name> = Name extends keyof Shorts ? Shorts[Name] : Name;
type OwnField = keyof Shorts | keyof OwnRecord;
type OwnValues<Name extends OwnField> = {
  [Key in Name]?: FieldOf<Key> extends keyof OwnRecord ? OwnRecord[FieldOf<Key>] : never;
};

/** `getUserInfoByKey('userId', 'avatar')` gives these two, `getUserInfoByKey()` the whole record. */
export function getUserInfoByKey(): Readonly<Partial<OwnRecord>>;
export function getUserInfoByKey<Name extends OwnField>(...names: Name[]): OwnValues<Name>;
export function getUserInfoByKey(...names: OwnField[]): object {
  const record: Record<string, unknown> = usePersonalInfoModule().getUserInfo;
  if (names.length === 0) return record;
  const fields: Record<string, string> = FIELDS;
  return Object.fromEntries(names.map((name) => [name, record[fields[name] ?? name]]));
}
