/*
 * Gives for each kind of viewer form the key of its name in the page's texts.
 */
import type { ViewerText } from '../texts';
import type { ViewerForm } from '../wire';

export const FORM_NAMES: Record<ViewerForm['kind'], ViewerText> = {
  vote: 'vote',
  questionnaire: 'questionnaire',
  red_packet: 'redPacket',
};
