import { publicClassIpc } from '../../bridge';

/** The client itself waits 10 s for a site. */
const LONGEST_COPY_MS = 15_000;

let lastId = 0;

/** The answer on `channel` to the request that `send` makes with this id. */
function answerOn<Channel extends 'save-input-area-img' | 'read-input-area-img'>(
  channel: Channel,
  send: (id: number) => void,
) {
  type Answer = Parameters<Parameters<typeof publicClassIpc.registerIpcEvent<Channel>>[1]>[0];
  const own = ++lastId;
  return new Promise<Answer>((resolve, reject) => {
    const end = publicClassIpc.registerIpcEvent(channel, (answer: Answer) => {
      if (answer.id !== own) return;
      finish();
      resolve(answer);
    });
    const timer = setTimeout(() => {
      finish();
      reject(new Error('The picture could not be copied'));
    }, LONGEST_COPY_MS);
    function finish(): void {
      clearTimeout(timer);
      end();
    }
    send(own);
  });
}

/** A picture of any web page. Most sites let pages show their pictures, but not read them: the client does. */
export async function copyPicture(address: string): Promise<Blob> {
  if (!address) throw new Error('Only this computer has the picture');
  if (address.startsWith('data:')) return (await fetch(address)).blob();
  const { path } = await answerOn('save-input-area-img', (id) =>
    publicClassIpc.send('saveOtherImage', address, id),
  );
  if (!path.path) throw new Error('There is no picture');
  const { res } = await answerOn('read-input-area-img', (id) =>
    publicClassIpc.send('readFileAsync', path.path, id),
  );
  return new Blob([new Uint8Array(res)]);
}
