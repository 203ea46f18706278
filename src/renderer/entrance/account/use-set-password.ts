/*
 * Runs the form that sets or changes the password after a phone code has been verified. The code
 * is taken from LocalStore during setup, so it has to be stored before this composable runs. Both
 * fields pass through the same strength rules; submit then sends them with the code, reports
 * success and closes the dialog through the store.
 */
import { computed } from 'vue';
import { t } from '@foundation/language';
import { LocalStore } from '@foundation/settings';
import { lengthBetween, matches, required, toast, useForm, useSubmit } from '@foundation/ui';
import { trackScope } from '@foundation/utilities/end-with-scope';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';
import { entranceText } from '../texts';
import { PASSWORD_LENGTH } from './phone-fields';

const SHORTEST = 6;
/** Left out of what is typed, any other sign would make a password that its owner doesn't know. */
const ALLOWED = /^[A-Za-z\d_.]*$/;
/**
 * Two lookaheads from the start, so the letter and the digit may come in either order.
 */
const LETTER_AND_DIGIT = /^(?=.*[A-Za-z])(?=.*\d)/;

/** A verified code is good for one change. */
function takeVerifiedCode(): string {
  const code = LocalStore.getSingleData('changePasswordCode') ?? '';
  LocalStore.clearData('changePasswordCode');
  return code;
}

export function useSetPassword() {
  const { services } = useEntrance();
  const store = useEntranceStore();
  // Kept for the life of the form: after a failed request the next press can still send it, though
  // LocalStore no longer has it.
  const phoneCode = takeVerifiedCode();
  // For example, abc123 passes, abcdef lacks a digit and ab1 is shorter than 6.
  const strength = [
    matches(ALLOWED, entranceText('passwordLetters')),
    lengthBetween(SHORTEST, PASSWORD_LENGTH, t('passwordLength')),
    matches(LETTER_AND_DIGIT, t('passwordPattern')),
  ];
  const { values, errors, leave, validate } = useForm(
    { pass: '', checkPass: '' },
    {
      pass: [required(t('enterPassword')), ...strength],
      checkPass: [
        required(t('enterPasswordAgain')),
        ...strength,
        (value, { pass }) => (value === pass ? undefined : t('passwordDifferent')),
      ],
    },
  );

  const isOpen = trackScope();
  const hide = () => store.changeSetPasswordState(false);

  const { loading, submit } = useSubmit(async () => {
    if (!validate()) return;
    toast.closeAll();
    await services.user.changePassword({
      password: values.pass,
      confirem_password: values.checkPass,
      phone_code: phoneCode,
    });
    toast.success(t('passwordSuccuss'));
    void services.user.accountChanged({ is_set_password: 1 });
    // The dialog may have gone during the request, and hide changes state that the whole entrance
    // shares.
    if (isOpen()) hide();
  });

  return {
    values,
    errors,
    leave,
    loading,
    isEdit: computed(() => Boolean(store.userInfo.is_set_password)),
    canSubmit: computed(() => Boolean(values.pass && values.checkPass && phoneCode)),
    submitForm: submit,
    hide,
  };
}
