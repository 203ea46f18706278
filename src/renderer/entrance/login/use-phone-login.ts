import { computed, ref, watch } from 'vue';
import { useRouter } from 'vue-router';
import { t } from '@foundation/language';
import { required, toast, useForm, useSubmit } from '@foundation/ui';
import { LOGIN_PHONE, phoneRules, smsCodeRules } from '../account/phone-fields';
import { useEntrance } from '../page';
import { CLASS_LIST } from '../route-names';

export const PhoneLoginTypes = { SMS_CODE: 1, PASSWORD: 2 } as const;
type PhoneLoginType = (typeof PhoneLoginTypes)[keyof typeof PhoneLoginTypes];

/** Logging in with a phone number and either an SMS code or the password. */
export function usePhoneLogin() {
  const { services } = useEntrance();
  const router = useRouter();
  const type = ref<PhoneLoginType>(PhoneLoginTypes.SMS_CODE);
  const { values, errors, leave, validate } = useForm(
    { phone: '', smsCode: '', password: '' },
    {
      phone: phoneRules(LOGIN_PHONE),
      smsCode: smsCodeRules(),
      password: [required(t('enterPassword'))],
    },
  );
  const secret = computed(() => (type.value === PhoneLoginTypes.PASSWORD ? values.password : values.smsCode));

  // Errors of one form don't apply to the other.
  watch(type, () => Object.assign(errors, { phone: undefined, smsCode: undefined, password: undefined }));

  const { loading, submit } = useSubmit(async () => {
    toast.closeAll();
    const { phone, smsCode, password } = values;
    await services.user.login(
      type.value === PhoneLoginTypes.PASSWORD
        ? { phone, type: PhoneLoginTypes.PASSWORD, password }
        : { phone, type: PhoneLoginTypes.SMS_CODE, phone_code: smsCode },
    );
    await router.push({ name: CLASS_LIST });
  });

  return {
    type,
    values,
    errors,
    leave,
    loading,
    canSubmit: computed(() => LOGIN_PHONE.test(values.phone) && secret.value !== ''),
    /** The number that an SMS code can go to; an unfit one gets its message. */
    checkedPhone: () => (validate('phone') ? values.phone : undefined),
    login: submit,
  };
}
