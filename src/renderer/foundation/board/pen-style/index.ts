export { default as PenStylePicker } from './PenStylePicker.vue';
export { PEN_CHOICES, type PenChoices, type PenStyle, type PenType } from './pen-style';
