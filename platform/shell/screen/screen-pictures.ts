import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { ScreenPicture } from '@common/channels';
import { boundsInPixels, type Bounds, type DisplayInfo } from '@common/geometry';
import type { PageServer } from '../page-server';
import type { BrowserWindow } from '../window/window';
import { takeX11Picture } from '../x11/screen-picture';

const run = promisify(execFile);
const LARGEST_PICTURE = 256 * 2 ** 20;
/** Kills a system tool that hangs; nobody waits for its picture any more. */
const TOOL_LIMIT_MS = 10_000;

/** Writes the picture of the screen with this place in the row, from left to right, to its output. */
const windowsScript = (index: number) => `
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
Add-Type 'public static class Dpi { [System.Runtime.InteropServices.DllImport("user32.dll")] public static extern System.IntPtr SetThreadDpiAwarenessContext(System.IntPtr context); }'
[void][Dpi]::SetThreadDpiAwarenessContext([IntPtr]-4)
$screens = [System.Windows.Forms.Screen]::AllScreens | Sort-Object { $_.Bounds.X }, { $_.Bounds.Y }
$area = @($screens)[${index}].Bounds
$picture = New-Object System.Drawing.Bitmap $area.Width, $area.Height
[System.Drawing.Graphics]::FromImage($picture).CopyFromScreen($area.Location, [System.Drawing.Point]::Empty, $area.Size)
$memory = New-Object System.IO.MemoryStream
$picture.Save($memory, [System.Drawing.Imaging.ImageFormat]::Png)
$memory.WriteTo([Console]::OpenStandardOutput())`;

async function takeWindowsPicture(display: DisplayInfo, displays: DisplayInfo[]): Promise<Buffer> {
  const row = displays.toSorted(
    (one, other) => one.bounds.x - other.bounds.x || one.bounds.y - other.bounds.y,
  );
  const script = Buffer.from(windowsScript(row.indexOf(display)), 'utf16le').toString('base64');
  const options = {
    encoding: 'buffer',
    maxBuffer: LARGEST_PICTURE,
    timeout: TOOL_LIMIT_MS,
    windowsHide: true,
  } as const;
  return (await run('powershell.exe', ['-NoProfile', '-EncodedCommand', script], options)).stdout;
}

async function takeMacPicture({ x, y, width, height }: Bounds): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'screen-'));
  try {
    const file = join(folder, 'screen.png');
    await run('screencapture', ['-x', '-t', 'png', `-R${x},${y},${width},${height}`, file], {
      timeout: TOOL_LIMIT_MS,
    });
    return await readFile(file);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** The whole display as the user sees it; undefined where no program can ask for it. Rejects when this one may not. */
async function takeWhole(display: DisplayInfo, displays: DisplayInfo[]): Promise<Buffer | undefined> {
  if (process.platform === 'win32') return await takeWindowsPicture(display, displays);
  if (process.platform === 'darwin') return await takeMacPicture(display.bounds);
  return await takeX11Picture(boundsInPixels(display));
}

/** Captures of the displays, which pages load by address. */
export class ScreenPictures {
  private served: string[] = [];

  constructor(
    private readonly server: PageServer,
    private readonly isHeadless: boolean,
  ) {}

  /** One for each display, taken at the same moment. The next call deletes them. */
  async take(displays: DisplayInfo[], windows: BrowserWindow[]): Promise<ScreenPicture[]> {
    for (const path of this.served.splice(0)) this.server.removePage(path);
    return await Promise.all(
      displays.map(async (display) => {
        const { width, height } = boundsInPixels(display);
        const whole = this.isHeadless ? undefined : await takeWhole(display, displays);
        const parts = whole
          ? [{ x: 0, y: 0, address: this.serve(whole) }]
          : await this.ownWindows(display, windows);
        return { width, height, parts };
      }),
    );
  }

  /** Fallback: the client's own windows as the browser draws them. */
  private async ownWindows(display: DisplayInfo, windows: BrowserWindow[]): Promise<ScreenPicture['parts']> {
    const visible = windows.filter((window) => window.isVisible() && !window.isGone);
    const fromTheLowest = visible.toSorted(
      (one, other) => Number(one.isFocused()) - Number(other.isFocused()),
    );
    const parts = fromTheLowest.map(async (window) => {
      const { data } = await window.session.send('Page.captureScreenshot');
      const { x, y } = window.getContentBounds();
      return {
        x: Math.round((x - display.bounds.x) * display.scaleFactor),
        y: Math.round((y - display.bounds.y) * display.scaleFactor),
        address: this.serve(Buffer.from(data, 'base64')),
      };
    });
    return await Promise.all(parts);
  }

  private serve(picture: Buffer): string {
    // A random name, so that other programs can't guess the capture's address.
    const path = this.server.addPage(picture, randomBytes(16).toString('hex'));
    this.served.push(path);
    return `/${path}`;
  }
}
