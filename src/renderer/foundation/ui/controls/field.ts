import { inject, type InjectionKey, type Ref } from 'vue';

/** A field's settings for the control inside it. */
interface FieldContext {
  id: string;
  /** Id of the error or hint below the control. */
  describedBy: Readonly<Ref<string | undefined>>;
  invalid: Readonly<Ref<boolean>>;
}

export const fieldKey: InjectionKey<FieldContext> = Symbol('field');

/** False when only the window loses the focus: the browser then fires blur but keeps the active element. */
export const hasLeft = ({ target }: FocusEvent): boolean => document.activeElement !== target;

export const useField = (): FieldContext | undefined => inject(fieldKey, undefined);
