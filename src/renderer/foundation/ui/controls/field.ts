import { inject, type InjectionKey, type Ref } from 'vue';

/** What a field tells the control inside it. */
export interface FieldContext {
  id: string;
  /** Id of the error or hint below the control. */
  describedBy: Readonly<Ref<string | undefined>>;
  invalid: Readonly<Ref<boolean>>;
}

export const fieldKey: InjectionKey<FieldContext> = Symbol('field');

/** A window that loses the focus tells its field so too, which stays the active element. */
export const hasLeft = ({ target }: FocusEvent): boolean => document.activeElement !== target;

export const useField = (): FieldContext | undefined => inject(fieldKey, undefined);
