import { failureText } from '@foundation/http';
import { toast } from '@foundation/ui/toast/toast';

/** An order whose answer was lost goes on by itself; until then the user knows why nothing is seen. */
export const tellSilence = (failure: unknown): void => void toast.warning(failureText(failure));
