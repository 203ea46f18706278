/**
 * `@click.capture="dropSecondPress"` on a row of buttons: the first press of a double click may have put
 * another button under the pointer.
 */
export function dropSecondPress(event: MouseEvent): void {
  if (event.detail > 1) event.stopPropagation();
}
