/**
 * Draws rings that spread from the middle of a square canvas, each with a ball running along it.
 * MusicEffect sizes the canvas, spaces the rings evenly and redraws them on a timer between run
 * and stop. A ring advances by one step whenever it is rendered, so its speed depends on the frame
 * time: 0.5 px every 25 ms is 20 px a second.
 */
const FRAME_MS = 25;
const SPACING_PX = 20;
/** Smaller rings would lie on the disc. */
const LEAST_SHOWN_PX = 60;
const SPEED_PX = 0.5;
const BALL_TURN = 0.025;
const COLOUR = '16, 92, 251';

/** A ring that widens and fades, with a ball that runs round on it. */
class MusicEffectCircle {
  private ballRadius = 0;
  private ballAngle = 0;

  constructor(
    private readonly context: CanvasRenderingContext2D,
    private readonly centre: number,
    private readonly maxRange: number,
    private radius: number,
  ) {
    this.throwBall();
  }

  private throwBall(): void {
    this.ballRadius = Math.floor(3 + 2 * Math.random());
    this.ballAngle = 2 * Math.PI * Math.random();
  }

  private update(): void {
    if (this.radius <= this.maxRange) {
      this.radius += SPEED_PX;
      this.ballAngle -= BALL_TURN;
      return;
    }
    // Past the edge the ring starts again from the middle, with a new ball.
    this.radius = SPACING_PX;
    this.throwBall();
  }

  render(): void {
    this.update();
    if (this.radius < LEAST_SHOWN_PX) return;
    const { context, centre, radius, ballAngle } = this;
    // Fades with the distance: with a range of 200, opacity is 0.7 at 60 px and 0.5 at 100. The
    // last step goes just past the range, hence the floor of 0.
    const colour = `rgba(${COLOUR}, ${Math.max(0, 1 - radius / this.maxRange)})`;
    context.strokeStyle = colour;
    context.beginPath();
    context.arc(centre, centre, radius, 0, 2 * Math.PI);
    context.stroke();
    context.fillStyle = colour;
    context.beginPath();
    const x = centre + Math.cos(ballAngle) * radius;
    const y = centre + Math.sin(ballAngle) * radius;
    context.arc(x, y, this.ballRadius, 0, 2 * Math.PI);
    context.fill();
  }
}

/** Animated rings around the disc while music plays. */
export class MusicEffect {
  private readonly context: CanvasRenderingContext2D;
  private readonly circleSet: MusicEffectCircle[];
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly canvas: HTMLCanvasElement) {
    const size = canvas.clientWidth;
    // Setting the size resets the context, so the scale and line width have to follow it.
    canvas.width = canvas.height = size * devicePixelRatio;
    this.context = canvas.getContext('2d')!;
    this.context.scale(devicePixelRatio, devicePixelRatio);
    this.context.lineWidth = 2;

    const centre = size / 2;
    // A canvas 400 px wide gives 10, so nine rings start at 20 to 180 px with a range of 200.
    const count = Math.floor(centre / SPACING_PX);
    this.circleSet = Array.from(
      { length: count - 1 },
      (_, index) => new MusicEffectCircle(this.context, centre, count * SPACING_PX, (index + 1) * SPACING_PX),
    );
  }

  private readonly render = (): void => {
    this.context.clearRect(0, 0, this.canvas.width, this.canvas.height);
    for (const circle of this.circleSet) circle.render();
  };

  run(): void {
    // A second run keeps the timer that is already going.
    this.timer ??= setInterval(this.render, FRAME_MS);
  }

  stop(): void {
    clearInterval(this.timer);
    // Has to be emptied, or run would not start again.
    this.timer = undefined;
  }
}
