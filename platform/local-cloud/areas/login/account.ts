/*
 * Lets somebody who is logged in link a phone, ask whether WeChat is linked, and set a password.
 * Each route finds the person first and answers with an empty object; a failed check throws
 * instead. Confirming a code and setting a password share `checkOwnPhone`, so a password needs a
 * linked phone first.
 */
import type { CloudRequest, Routes } from '../../contract';
import type { Person } from '../../world/model';
import { hashPassword } from '../../world/passwords';
import type { World } from '../../world/world';
import { askingPerson, personByPhone } from '../support/people';
import { badFields, plainRefusal } from '../support/refusals';
import { checkPhoneCode } from './phone-code';

/**
 * The two lookaheads ask for a letter and a digit; the rest allows 6 to 16 letters, digits,
 * underscores or dots. 'letters' fails for want of a digit, 'letters1' passes.
 */
const PASSWORD = /^(?=.*[A-Za-z])(?=.*\d)[\w.]{6,16}$/;

/** Phone, WeChat and password of somebody who is logged in. */
export function accountRoutes(world: World): Routes {
  function checkOwnPhone(request: CloudRequest): Person {
    const person = askingPerson(world, request);
    checkPhoneCode(request);
    // An account without a phone is refused outright, or an empty number in the request could
    // equal its empty one.
    if (!person.phone || request.text('phone') !== person.phone) {
      throw badFields('请使用已绑定的手机号验证', 'Use the phone number linked to your account');
    }
    return person;
  }

  return {
    'user/qv.big_class.bind_phone_number': (request) => {
      const person = askingPerson(world, request);
      const phone = request.text('phone');
      if (!/^1[3-9]\d{9}$/.test(phone)) throw badFields('请输入正确的手机号', 'Enter a valid phone number');
      // The code comes before the search for an owner, so only who has passed it learns that a
      // number is taken.
      checkPhoneCode(request);
      const owner = personByPhone(world, phone);
      // Linking one's own number again is allowed and changes nothing.
      if (owner && owner !== person) {
        throw badFields('该手机号已绑定其他账号', 'This phone number belongs to another account');
      }
      person.phone = phone;
      return {};
    },

    'user/qv.big_class.phone_check_wx_bind': (request) => {
      if (!askingPerson(world, request).is_bind_wx)
        throw plainRefusal('尚未绑定微信', 'WeChat is not linked yet');
      return {};
    },

    'user/qv.big_class.check_phone_sms_code': (request) => {
      // Only the check matters here: it throws when the code or the number is wrong.
      checkOwnPhone(request);
      return {};
    },

    'user/qv.big_class.set_password': async (request) => {
      const person = checkOwnPhone(request);
      const password = request.text('password');
      if (password !== request.text('confirem_password')) {
        throw badFields('两次输入密码不一致', 'The two passwords differ');
      }
      if (!PASSWORD.test(password)) {
        throw badFields(
          '密码长度为6-16位，必须包含数字和字母',
          'Use 6 to 16 characters with letters and digits',
        );
      }
      // Reached after all checks, and only the hash is kept. The flag follows once hashing has
      // succeeded, so the two agree.
      person.password = await hashPassword(password);
      person.is_set_password = 1;
      return {};
    },
  };
}
