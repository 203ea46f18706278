/*
 * Asks for the effects dialog through the shared beauty store, where 0 is the value that opens it.
 */
import { useBeautyModule } from '../../store';

export function openEffects(): void {
  useBeautyModule().beautyDialogState = 0;
}
