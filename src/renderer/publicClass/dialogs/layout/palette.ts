/** Backgrounds of one colour, in the order of the dialog. */
export const BACKGROUND_COLOURS = ['#18191f', '#202129', '#282a33', '#404352', '#54586b', '#ffffff'] as const;
export const USUAL_COLOUR = BACKGROUND_COLOURS[0];

/** The server keeps a colour as one number. */
export const numberOfColour = (colour: string): number => Number.parseInt(colour.slice(1), 16) || 0;
