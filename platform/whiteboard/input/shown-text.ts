/**
 * The text as its box shows it. A canvas knows neither soft line breaks nor tabs: they become real breaks, and as many
 * blanks as the tab is wide. `measure` gives the width on the screen.
 */
export function shownText(box: HTMLTextAreaElement, measure: (text: string) => number): string {
  const copy = document.createElement('div');
  copy.className = box.className;
  copy.style.cssText = box.style.cssText;
  copy.style.width = getComputedStyle(box).width;
  copy.textContent = box.value;
  box.after(copy);
  const letters = document.createRange();
  const start = copy.getBoundingClientRect().left;
  const blank = measure(' ');
  let shown = '';
  let line = -Infinity;
  let index = 0;
  for (const letter of box.value) {
    letters.setStart(copy.firstChild!, index);
    letters.setEnd(copy.firstChild!, (index += letter.length));
    const { top, right, height } = letters.getBoundingClientRect();
    const isNextLine = height > 0 && top > line + height / 2;
    if (isNextLine && shown && !shown.endsWith('\n')) shown += '\n';
    if (isNextLine) line = top;
    if (letter === '\t') {
      const written = measure(shown.slice(shown.lastIndexOf('\n') + 1));
      shown += ' '.repeat(Math.max(1, Math.round((right - start - written) / blank)));
    } else shown += letter;
  }
  copy.remove();
  return shown;
}
