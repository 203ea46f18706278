import { watch } from 'vue';
import { useStatusBarModule } from '../../store';
import type { AvService } from '../contract';

/** The own camera has one picture. The latest view to ask shows it; then it goes back to the one before. */
export class OwnPicture {
  private readonly views: HTMLElement[] = [];
  private shownIn: HTMLElement | undefined;

  constructor(private readonly engine: Pick<AvService, 'startLocalPreview' | 'stopLocalPreview'>) {
    const bar = useStatusBarModule();
    watch(
      () => bar.iscameraOn,
      () => this.draw(),
    );
  }

  /** Cameras take long to open, so this begins before the room has drawn a place for the picture. */
  open(): void {
    if (useStatusBarModule().iscameraOn) this.engine.startLocalPreview(null);
  }

  /** Moves the picture into this view; the returned function gives it back. */
  show(view: HTMLElement): () => void {
    this.views.push(view);
    this.draw();
    return () => {
      this.views.splice(this.views.lastIndexOf(view), 1);
      // The next view may come in the same turn: the camera stays on for it, and the viewers see no gap.
      setTimeout(() => this.draw());
    };
  }

  /** Opens the camera once more after it has failed. */
  startAgain(): void {
    this.shownIn = undefined;
    this.draw();
  }

  private draw(): void {
    const view = useStatusBarModule().iscameraOn ? this.views.at(-1) : undefined;
    if (view === this.shownIn) return;
    this.shownIn = view;
    if (view) this.engine.startLocalPreview(view);
    else this.engine.stopLocalPreview();
  }
}
