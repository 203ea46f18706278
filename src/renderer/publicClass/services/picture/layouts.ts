/*
 * Sends the current layout to the server, repeating it while no answer comes, as long as the run
 * isn't out and the caller still wants it. send() first checks whether this teacher may lay out;
 * begin() skips that check. A refusal rejects send() and also schedules another attempt, which
 * waits until no choice of picture is pending.
 */
import { whenever } from '@vueuse/core';
import { InStep, untilAnswered } from '@foundation/http';
import { Turns } from '@foundation/utilities/turns';
import { SETTLED_MS } from '../../constants/times';
import { useMulTeachersModule, usePictureModule, useStatusBarModule } from '../../store';
import { liveCommands } from '../api';
import type { LayoutService, RunService } from '../contract';
import { reportedStep } from '../reports/reported-step';

interface Neighbours {
  readonly run: Pick<RunService, 'isOut'>;
}

export class LiveLayouts implements LayoutService {
  private readonly turns = new Turns();
  private readonly again = new InStep(() => this.sendOnStage());

  constructor(private readonly services: Neighbours) {}

  async send(isWanted?: () => boolean): Promise<void> {
    try {
      await this.sendOnStage(isWanted);
    } catch (error) {
      // The later attempt goes through insist(), not send(), so its own refusal doesn't set this
      // timer again.
      setTimeout(() => this.insistOnceDecided(), SETTLED_MS);
      throw error;
    }
  }

  /** A choice that is still under way may end as what viewers saw before. */
  private insistOnceDecided(): void {
    const picture = usePictureModule();
    whenever(
      () => !picture.wanted,
      () => this.insist(),
      { immediate: true, once: true },
    );
  }

  insist(): void {
    void this.again.update();
  }

  private async sendOnStage(isWanted?: () => boolean): Promise<void> {
    if (useMulTeachersModule().mayLayOut) await this.begin(isWanted);
  }

  async begin(isWanted = () => true): Promise<void> {
    const { run } = this.services;
    const mayTry = () => !run.isOut && isWanted();
    if (!mayTry()) return;
    // A lost answer is no refusal, and the same layout may arrive twice.
    const send = () =>
      reportedStep(
        'update_template',
        liveCommands.updateTemplate(useStatusBarModule().getUpdateTemplateParam),
      );
    // mayTry is passed on because the wait may outlast the choice. Each call of send reads the
    // layout afresh, so a repeat carries the newest one.
    await this.turns.take('layout', () => untilAnswered(send, mayTry));
  }
}
