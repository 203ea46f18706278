/*
 * Moves a student onto the podium or off it, depending on where the member record says he is.
 */
import { usePodium } from '../orders/podium';
import type { MemberRecord } from '@common/records';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';
import { interactionText } from './texts';

/** The button beside a student's name: onto the podium, or off it. */
export function usePodiumButton(tellLeft = () => void toast.error(interactionText('hasLeft'))) {
  const { _changePodiumStatus } = usePodium(useClassroom().services);

  return async function changePodium(member: Readonly<MemberRecord> | undefined): Promise<void> {
    // A missing member counts as gone. One who is offline but still on the podium can be taken
    // off.
    if (!member?.is_online && !member?.on_platform) tellLeft();
    else await _changePodiumStatus(member, member.on_platform ? 0 : 1);
  };
}
