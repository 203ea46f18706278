/*
 * Checks the SMS code that the user typed and, when the server accepts it, leads on to the dialog
 * that sets the password. The code is handed over through LocalStore, and the two dialogs are
 * switched by flags in the store. Complaints of the form and of the server share errMsg.
 */
import { computed, ref, watch } from 'vue';
import { t } from '@foundation/language';
import { failureText } from '@foundation/http';
import { LocalStore } from '@foundation/settings';
import { useSubmit } from '@foundation/ui';
import { trackScope } from '@foundation/utilities/end-with-scope';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';
import { SMS_CODE_LENGTH } from './phone-fields';

/** Proves that the phone is the user's own before the password may change. */
export function useVerifyPhone() {
  const { services } = useEntrance();
  const store = useEntranceStore();
  const phoneNumber = store.userInfo.phone_number ?? '';
  const smsCode = ref('');
  const errMsg = ref('');

  // Sync, because a later flush could wipe a message that validateForm has set right after the
  // change.
  watch(smsCode, () => (errMsg.value = ''), { flush: 'sync' });

  function validateForm(): boolean {
    if (!smsCode.value) errMsg.value = t('enterValidSMSCode');
    else if (smsCode.value.length !== SMS_CODE_LENGTH) errMsg.value = t('incorrSMSCode');
    else errMsg.value = '';
    return !errMsg.value;
  }

  const isOpen = trackScope();
  const cancel = () => store.changeVerifyPhoneState(false);

  const { loading, submit } = useSubmit(
    async () => {
      if (!validateForm()) return;
      await services.user.checkPhoneSms(phoneNumber, smsCode.value);
      if (!isOpen()) return;
      // Has to come before the other dialog opens, since that one takes the code during its setup.
      LocalStore.setData({ changePasswordCode: smsCode.value });
      cancel();
      store.changeSetPasswordState(true);
    },
    (error) => (errMsg.value = failureText(error, t('networkError'))),
  );

  return {
    phoneNumber,
    smsCode,
    errMsg,
    loading,
    canSubmit: computed(() => phoneNumber !== '' && smsCode.value !== ''),
    // Leaving an empty field brings no complaint; only ok does that.
    leave: () => void (smsCode.value && validateForm()),
    ok: submit,
    cancel,
  };
}
