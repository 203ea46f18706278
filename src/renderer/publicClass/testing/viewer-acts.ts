/*
 * Lists what a viewer can do now, each act with weight, journal words and function, from a single
 * reading of the live's state. That state must have arrived already.
 */
import type { Chance } from '@foundation/testing/seeded';
import type { Act, Viewer } from './people';

const Types = { applied: 1, invited: 2 } as const;
const States = { waiting: 1, linked: 3 } as const;

export function viewerActs({ page }: Viewer, text: string, chance: Chance): Act[] {
  const { connection, takes_applications, silenced, sign_in } = page!.live.state.value!;
  const { ask } = page!.live;
  const talk = page!.talk();
  const isWaiting = connection?.state === States.waiting;
  const isInvited = isWaiting && connection.type === Types.invited;
  // Drawn even when applying is impossible, so every call takes the same number of draws.
  const mode = chance.oneOf([1, 2] as const);
  // Without a sign-in `signed` is `undefined`, not `false`, so there is nothing to sign.
  return [
    [1, 'looks on', () => {}],
    [takes_applications && !connection && 5, 'applies', () => ask('apply', { mode })],
    [isWaiting && !isInvited && 1, 'withdraws', () => ask('withdraw')],
    [isInvited && 6, 'accepts', () => ask('accept')],
    [isInvited && 1, 'refuses', () => ask('refuse')],
    [connection?.state === States.linked && 1, 'leaves the stage', () => ask('interrupt')],
    [sign_in?.signed === false && 2, 'signs in', () => ask('sign')],
    [talk && !silenced && 2, `writes “${text}”`, () => talk!.say(text, false)],
    [talk && !silenced && 1, `asks “${text}”`, () => talk!.say(text, true)],
  ];
}
