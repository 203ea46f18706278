export interface QrLoginOptions {
  /** Element whose content the frame takes the place of. */
  id: string;
  appid: string;
  scope: string;
  redirect_uri: string;
  state: string;
  /** The scan leads on inside the frame and never moves the page itself. */
  self_redirect: boolean;
  /** Style sheet for the frame's page. */
  href: string;
}

const SIDE_PX = 160;

/**
 * Shows the code that a phone scans to log in. The frame is closed off from the page: the scan reaches the
 * server, and the page learns of it by asking the server.
 */
export class QrLogin {
  constructor({ id, redirect_uri, state, href }: QrLoginOptions) {
    const address = new URL(redirect_uri);
    address.searchParams.set('state', state);
    address.searchParams.set('href', href);
    const frame = document.createElement('iframe');
    frame.src = address.href;
    frame.width = frame.height = String(SIDE_PX);
    frame.style.border = '0';
    document.getElementById(id)?.replaceChildren(frame);
  }
}
