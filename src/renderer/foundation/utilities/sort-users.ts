import { shallowRef } from 'vue';

/** The dictionary of sounds is large: it comes with the first list, which is in order a moment later. */
const soundOf = shallowRef((name: string) => name);
let dictionary: Promise<void> | undefined;

/**
 * Loads the dictionary. Await it where the final order is needed at once; a view's sorted lists follow by
 * themselves.
 */
export function loadSounds(): Promise<void> {
  return (dictionary ??= import('pinyin-pro').then(({ pinyin }) => {
    const known = new Map<string, string>();
    soundOf.value = (name) => {
      const sound = known.get(name) ?? pinyin(name, { toneType: 'none', separator: '', v: true });
      known.set(name, sound);
      return sound;
    };
  }));
}

function compareTexts(left: string, right: string): number {
  return left < right ? -1 : left > right ? 1 : 0;
}

/** Names that begin with a letter or a Chinese word by their sound, then numbers, then all others. */
export function sortUsersByName<User extends { user_name: string }>(users: readonly User[]): User[] {
  void loadSounds();
  return users
    .map((user) => ({ user, ...placeOf(user.user_name) }))
    .sort((left, right) => left.group - right.group || compareTexts(left.key, right.key))
    .map(({ user }) => user);
}

function placeOf(name: string): { group: number; key: string } {
  const sound = soundOf.value(name).toUpperCase();
  if (!/[A-Z\d]/.test(sound)) return { group: 2, key: name };
  if (/^\d/.test(sound)) return { group: 1, key: sound };
  return { group: 0, key: sound.replace(/^[^A-Z\d]+/, '') };
}
