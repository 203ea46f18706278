import { TEXT_LINE_HEIGHT } from '../model/elements';

export const TEXT_FONT = "'Noto Sans CJK SC', 'PingFang SC', 'Microsoft YaHei', sans-serif";

/**
 * Styles of the board's shadow tree, which isolates them from the page's. Divisions by --zoom keep outlines,
 * handles and laser pointers at the same size on a zoomed board. The frame clips: a hidden overflow would scroll to
 * the text cursor. A selection's handles leave room to move it, however small it is.
 */
export const STYLE = `
:host { position: absolute; overflow: clip; z-index: 0; touch-action: none; user-select: none }
.sheet { position: absolute; inset: 0; transform-origin: 0 0 }
.layer { position: absolute; inset: 0; width: 100%; height: 100%; pointer-events: none }
div.layer { container-type: size }
.layer > img, .layer > video { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: contain }
.layer > video { background: #000 }

.selection {
  position: absolute; translate: -50% -50%; min-width: calc(20px / var(--zoom)); padding: calc(5.5px / var(--zoom));
  border: calc(1.5px / var(--zoom)) solid #2d7ff9; border-radius: calc(2px / var(--zoom));
  box-shadow: 0 0 0 calc(1px / var(--zoom)) rgb(255 255 255 / 70%);
}
.selection.frame {
  min-width: 0; padding: 0;
  border: calc(1px / var(--zoom)) solid rgb(45 127 249 / 80%); background: rgb(45 127 249 / 10%);
  box-shadow: none;
}
.handle {
  position: absolute; box-sizing: border-box; width: calc(10px / var(--zoom)); height: calc(10px / var(--zoom));
  translate: -50% -50%; background: #fff; border: calc(1.5px / var(--zoom)) solid #2d7ff9; border-radius: 50%;
  box-shadow: 0 calc(1px / var(--zoom)) calc(3px / var(--zoom)) rgb(0 0 0 / 25%);
}

.text {
  position: absolute; box-sizing: content-box; margin: 0; padding: 0; border: 0; resize: none; overflow: clip;
  field-sizing: content; min-width: 1em; white-space: pre-wrap; overflow-wrap: anywhere; background: none;
  font-family: ${TEXT_FONT}; line-height: ${TEXT_LINE_HEIGHT}; pointer-events: auto; user-select: text;
  outline: calc(1.5px / var(--zoom)) solid #2d7ff9; outline-offset: calc(5px / var(--zoom));
  border-radius: calc(1px / var(--zoom));
}

.laser {
  position: absolute; width: calc(12px / var(--zoom)); height: calc(12px / var(--zoom)); translate: -50% -50%;
  border-radius: 50%; background: radial-gradient(circle, #fff 0 18%, #ff4438 45%, #f01818);
  box-shadow: 0 0 calc(10px / var(--zoom)) calc(3px / var(--zoom)) rgb(255 40 30 / 65%);
  transition: left 0.1s linear, top 0.1s linear, opacity 0.3s;
}
.laser.gone { opacity: 0 }
`;
