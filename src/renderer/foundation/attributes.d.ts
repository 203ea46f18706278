import 'vue';

/** Attributes that every browser takes, but Vue's types don't. */
declare module 'vue' {
  interface HTMLAttributes {
    autofocus?: boolean | '';
    'aria-description'?: string | undefined;
  }
  /** `TransitionGroup` hands it to its element. */
  interface ComponentCustomProps {
    tabindex?: string | number;
  }
}
