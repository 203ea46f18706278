/*
 * Holds the form and the submission of the dialog that links a phone number. The store's
 * bindPhoneState drives it: 0 closes it, and 2 leads on to verifying. An answer that comes after
 * the dialog has gone still updates the account and calls onBound, but moves no dialog.
 */
import { computed } from 'vue';
import { t } from '@foundation/language';
import { toast, useForm, useSubmit } from '@foundation/ui';
import { trackScope } from '@foundation/utilities/end-with-scope';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';
import { MOBILE_PHONE, phoneRules, smsCodeRules } from './phone-fields';

/** Links a phone number; when a password was wanted, the phone is verified for it next. */
export function useBindPhone(onBound: () => void) {
  const { services } = useEntrance();
  const store = useEntranceStore();
  const { values, errors, leave, validate } = useForm(
    { phoneNumber: '', smsCode: '' },
    { phoneNumber: phoneRules(MOBILE_PHONE), smsCode: smsCodeRules() },
  );

  const isOpen = trackScope();
  const cancel = () => store.changeBindPhoneState(0);

  const { loading, submit } = useSubmit(async () => {
    toast.closeAll();
    // Read before the first await, since the state may have changed by the time the server
    // answers.
    const isPasswordWanted = store.bindPhoneState === 2;
    await services.user.bindPhone(values.phoneNumber, values.smsCode);
    toast.success(t('bindPhoneSuccessfully'));
    // Awaited before onBound, so that whatever it reloads finds the updated account.
    await services.user.accountChanged({ phone_number: values.phoneNumber, is_bind_phone: 1 });
    onBound();
    if (!isOpen()) return;
    cancel();
    if (isPasswordWanted) store.changeVerifyPhoneState(true);
  });

  return {
    values,
    errors,
    leave,
    loading,
    canSubmit: computed(() => MOBILE_PHONE.test(values.phoneNumber) && values.smsCode !== ''),
    checkedPhone: () => (validate('phoneNumber') ? values.phoneNumber : undefined),
    ok: submit,
    cancel,
  };
}
