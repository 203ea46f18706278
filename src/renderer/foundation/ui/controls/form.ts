import { reactive, watch } from 'vue';

/** Says what is wrong with a value, or nothing. */
export type Rule<Values> = (value: string, values: Values) => string | undefined;

export const required =
  (message: string): Rule<unknown> =>
  (value) =>
    value === '' ? message : undefined;

export const matches =
  (pattern: RegExp, message: string): Rule<unknown> =>
  (value) =>
    pattern.test(value) ? undefined : message;

export const lengthBetween =
  (least: number, most: number, message: string): Rule<unknown> =>
  (value) =>
    value.length < least || value.length > most ? message : undefined;

/**
 * Texts of a form with the message of the first broken rule for each: `errors.phone` goes to the field,
 * `leave('phone')` runs when the field loses focus, `validate()` before sending.
 */
export function useForm<Values extends Record<string, string>>(
  initial: Values,
  rules: { [Name in keyof Values]?: Rule<Values>[] },
) {
  const values = reactive({ ...initial }) as Values;
  const errors = reactive({}) as Partial<Record<keyof Values, string>>;

  function check(name: keyof Values): boolean {
    const messages = (rules[name] ?? []).map((rule) => rule(values[name], values));
    errors[name] = messages.find((message) => message !== undefined);
    return errors[name] === undefined;
  }

  // Clear or update a message while the user corrects the value.
  watch(values, () => {
    for (const name of Object.keys(errors)) if (errors[name]) check(name);
  });

  return {
    values,
    errors,
    /** Checks a field on blur, unless it is unchanged: an untouched empty field shows no error. */
    leave(name: keyof Values): void {
      if (values[name] !== initial[name]) check(name);
    },
    /** Checks one value, or all of them; true when nothing is wrong. */
    validate(name?: keyof Values): boolean {
      if (name !== undefined) return check(name);
      return Object.keys(initial)
        .map((each) => check(each))
        .every(Boolean);
    },
  };
}
