import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { STORAGE_FULL, STORAGE_TOKEN_HEADER } from '../../storage/wire';
import type { AreaFactory, CloudRequest } from '../contract';
import { sendJson } from '../http/answer';
import { mediaType, sendFile } from '../http/file';
import { sendBody } from '../http/page';
import { bytesOnDisk } from '../rates';
import { isDiskFull } from '../storage/disk-room';
import { contentOf, keyOf, LARGEST_OBJECT_BYTES, ObjectTooLarge, openObjects } from '../storage/objects';
import { openPartUploads } from '../storage/part-uploads';
import { hasPages } from '../transcoding/transcoder';
import { MINUTE, SECOND } from '../world/clock';
import { find } from '../world/find';
import { teaches } from '../world/teaches';
import { newToken } from '../world/world';

const PREFIX = '/local/storage/';
/** Named by time and file name, which others can guess. */
const COURSEWARE = /^[^/]+\/(?:big|public)_class\/[^/]+\/file\/\d+\//i;
/** Its pages show the pictures that are made of it. */
const isDocument = (key: string) => COURSEWARE.test(key) && hasPages(key);
const CREDENTIALS_LIFETIME = 30 * MINUTE;
const BUCKET = { cos_bucket: 'files', cos_app_id: '1' };
/** Where the platform's own client and the SDKs of other clouds put the credentials' token. */
const TOKEN_HEADERS = [STORAGE_TOKEN_HEADER, 'x-cos-security-token', 'x-oss-security-token'];

/** Small ones can keep a browser busy for hours. */
const DRAWING = /\.svg$/i;

function refuse(response: ServerResponse, status: number, code: string, message: string): void {
  sendJson(response, { Code: code, Message: message }, status);
}

function sendXml(response: ServerResponse, root: string, content = ''): void {
  sendBody(response, 'application/xml', `<${root}>${content}</${root}>`);
}

/** Object storage and the credentials for it. */
export const storage: AreaFactory = ({ world, origin, dataFolder, log, rates }) => {
  const objects = openObjects(join(dataFolder, 'storage'));
  const partUploads = openPartUploads(join(dataFolder, 'storage-parts'), objects);
  const grants = new Map<string, { unionid: string; expiry: number }>();
  /** Owner by key: addresses are known to everybody in a class, but only the owner may overwrite. */
  const owners = new Map<string, string>();

  /** Files of a person lie in a folder with the person's id; others belong to the person who stored them. */
  function isOfOthers(key: string, unionid: string): boolean {
    const [_bucket, _room, owner] = key.split('/');
    if (find(world.data.people, owner)) return owner !== unionid;
    return owners.get(key) !== unionid && existsSync(objects.path(key));
  }

  /** Students send pictures. The disk belongs to the classes of all. */
  const mayStore = (unionid: string, bytes: number) =>
    teaches(world, unionid) || rates.take('storedByte', unionid, bytesOnDisk(bytes));

  function issue(request: CloudRequest) {
    const unionid = request.unionid();
    const now = world.now();
    for (const [token, { expiry }] of grants) if (expiry <= now) grants.delete(token);
    const token = newToken();
    const expiry = now + CREDENTIALS_LIFETIME;
    grants.set(token, { unionid, expiry });
    return { token, now, expiry };
  }

  function credentials(request: CloudRequest) {
    const { token, now, expiry } = issue(request);
    return {
      ...BUCKET,
      credentials: { tmpSecretId: 'local', tmpSecretKey: newToken(), sessionToken: token },
      startTime: Math.floor(now / SECOND),
      expiredTime: Math.floor(expiry / SECOND),
    };
  }

  const signature = (request: CloudRequest) => issue(request).token;

  /** Takes a whole file, or one of the steps in which the SDKs of other clouds send large ones. */
  async function take(
    request: IncomingMessage,
    response: ServerResponse,
    address: URL,
    key: string,
    unionid: string,
  ) {
    const { pathname, searchParams } = address;
    const id = searchParams.get('uploadId');
    const part = searchParams.get('partNumber');
    if (searchParams.has('uploads')) {
      sendXml(
        response,
        'InitiateMultipartUploadResult',
        `<UploadId>${partUploads.begin(unionid)}</UploadId>`,
      );
    } else if (id === null) {
      await objects.store(key, contentOf(request));
      sendJson(response, { Location: origin() + pathname });
    } else {
      const isKnown = await (part
        ? partUploads.store(id, Number(part), contentOf(request))
        : partUploads.complete(id, key));
      if (!isKnown) return refuse(response, 404, 'NoSuchUpload', 'Nobody has begun this upload');
      response.setHeader('ETag', `"${part}"`);
      sendXml(response, 'CompleteMultipartUploadResult');
    }
  }

  return {
    routes: {
      'other/qv.big_class.class.get_cos_token': (request) => ({
        ...credentials(request),
        cos_region: 'ap-shanghai',
      }),
      '_alive/client/uploader_file_auth': credentials,
      'PCAlive/getSTS': (request) => ({
        AccessKeyId: 'local',
        AccessKeySecret: newToken(),
        SecurityToken: signature(request),
      }),
      get_sig_v4: (request) => ({ auth: signature(request) }),
      '_alive/client/getSignV4': (request) => ({ signature: signature(request) }),
    },
    raw: [
      async (request, response, address) => {
        if (!address.pathname.startsWith(PREFIX)) return false;
        const key = keyOf(address.pathname, PREFIX);
        if (request.method === 'GET' && address.searchParams.has('uploads')) {
          // An SDK looks for an upload to go on with before it begins one.
          sendXml(response, 'ListMultipartUploadsResult');
        } else if (!key) {
          refuse(response, 400, 'InvalidKey', 'This is no usable object key');
        } else if (request.method === 'PUT' || request.method === 'POST') {
          const token = TOKEN_HEADERS.map((name) => request.headers[name]).find(Boolean);
          const grant = grants.get(String(token));
          // An upload that began in time may be finished, however slow the line is.
          const unionid =
            partUploads.ownerOf(address.searchParams.get('uploadId')) ??
            (grant && grant.expiry > world.now() ? grant.unionid : undefined);
          if (unionid && DRAWING.test(key) && !teaches(world, unionid)) {
            request.resume();
            refuse(response, 415, 'InvalidObjectType', 'Students and viewers store no drawings');
            return true;
          }
          const { 'content-length': length = 0, 'transfer-encoding': isUnmeasured } = request.headers;
          if (unionid && !mayStore(unionid, isUnmeasured ? Infinity : Number(length))) {
            request.resume();
            refuse(response, STORAGE_FULL, 'QuotaExceeded', 'This person has stored enough for now');
            return true;
          }
          if (!unionid || isOfOthers(key, unionid)) {
            refuse(response, 403, 'AccessDenied', 'The credentials do not allow this or have expired');
            return true;
          }
          try {
            if (Number(request.headers['content-length']) > LARGEST_OBJECT_BYTES) throw new ObjectTooLarge();
            await take(request, response, address, key, unionid);
            owners.set(key, unionid);
          } catch (error) {
            if (response.destroyed) return true;
            // Browsers read the answer once they have sent everything.
            request.resume();
            if (error instanceof ObjectTooLarge) {
              refuse(response, 413, 'EntityTooLarge', 'The file is too large');
            } else if (isDiskFull(error)) {
              log('error', `No room for the file ${key}: ${error}`);
              refuse(response, STORAGE_FULL, 'InsufficientStorage', 'The server has no room for this file');
            } else throw error;
          }
        } else if (!isDocument(key) && existsSync(objects.path(key))) {
          await sendFile(request, response, objects.path(key), mediaType(key));
        } else {
          refuse(response, 404, 'NoSuchKey', 'There is no such object');
        }
        return true;
      },
    ],
  };
};
