/*
 * Opens the dialog about the screen permission and ignores its answer.
 */
import { answerOf } from '@foundation/ui';
import ScreenPermission from './ScreenPermission.vue';

export const showPermissionGuide = () => void answerOf(ScreenPermission, () => ({}));
