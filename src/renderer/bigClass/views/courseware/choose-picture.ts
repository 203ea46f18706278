let chooser: HTMLInputElement | undefined;

/** Outlives the menu that it was opened from. */
export function choosePicture(accept: string, take: (file: File) => void): void {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', accept });
  input.addEventListener('change', () => {
    const file = input.files?.[0];
    if (file) take(file);
  });
  // Kept in a variable: the browser may otherwise collect the element before the user has chosen.
  chooser = input;
  chooser.click();
}
