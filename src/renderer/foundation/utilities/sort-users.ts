import { pinyin } from 'pinyin-pro';

function compareTexts(left: string, right: string): number {
  return left < right ? -1 : left > right ? 1 : 0;
}

function sortedBy<User>(users: User[], keyOf: (user: User) => string): User[] {
  return users
    .map((user) => ({ user, key: keyOf(user) }))
    .sort((left, right) => compareTexts(left.key, right.key))
    .map(({ user }) => user);
}

/** Names that begin with a letter or a Chinese word by their sound, then numbers, then all others. */
export function sortUsersByName<User extends { user_name: string }>(users: readonly User[]): User[] {
  const sounds = new Map<User, string>();
  const groups: Record<'letters' | 'digits' | 'others', User[]> = { letters: [], digits: [], others: [] };
  for (const user of users) {
    const sound = pinyin(user.user_name, { toneType: 'none', separator: '', v: true }).toUpperCase();
    sounds.set(user, sound);
    if (!/[A-Z\d]/.test(sound)) groups.others.push(user);
    else if (/^\d/.test(sound)) groups.digits.push(user);
    else groups.letters.push(user);
  }
  return [
    ...sortedBy(groups.letters, (user) => sounds.get(user)!.replace(/^[^A-Z\d]+/, '')),
    ...sortedBy(groups.digits, (user) => sounds.get(user)!),
    ...sortedBy(groups.others, (user) => user.user_name),
  ];
}
