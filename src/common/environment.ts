import type { LocalConfig } from './channels';

export type ServerSection =
  'bigClass' | 'entrance' | 'publicClass' | 'liveStream' | 'aliveClient' | 'interactive' | 'admin';

export interface ServerSettings {
  protocol: 'http' | 'https';
  hostname: string;
  isDomain: boolean;
  port: string;
  /** Learning-record report service (big class only). */
  learnReport?: string;
  /** Prefix of the cloud live play addresses (big class only). */
  cloudLivePrefix?: string;
  /** Live components page (public class only). */
  liveComponent?: string;
}

type EnvironmentName = LocalConfig['environment'];
type ServerTable = Record<ServerSection, ServerSettings>;

const DOMAIN = 'velmora.example';

function domainSection(protocol: 'http' | 'https', host: string): ServerSettings {
  return { protocol, hostname: `${host}.${DOMAIN}`, isDomain: true, port: '80' };
}

/** The operator's hosts. A client started against a platform of its own uses `platformTable` instead. */
function operatorTable(suffix: string, classProtocol: 'http' | 'https', learnReport: string): ServerTable {
  const classServer = domainSection(classProtocol, `class${suffix}`);
  return {
    bigClass: { ...classServer, learnReport, cloudLivePrefix: `http://play${suffix}.${DOMAIN}/live` },
    entrance: { ...classServer },
    publicClass: { ...classServer, liveComponent: `https://components${suffix}.${DOMAIN}` },
    liveStream: domainSection('https', `live${suffix}`),
    aliveClient: domainSection('https', `alive${suffix}`),
    interactive: domainSection('https', `interactive${suffix}`),
    admin: domainSection('https', `admin${suffix}`),
  };
}

export const ENVIRONMENTS: Record<EnvironmentName, ServerTable> = {
  current: operatorTable('', 'https', `https://learn.${DOMAIN}`),
  test: operatorTable('-test', 'https', `http://learn-test.${DOMAIN}:10443`),
  inside: operatorTable('-inside', 'http', `http://learn-inside.${DOMAIN}:9091`),
};

/**
 * All sections on one platform server. The port stands inside `hostname`, because the error queue and
 * some links never add one.
 */
function platformTable(platform: string): ServerTable {
  const address = new URL(platform);
  const server: ServerSettings = {
    protocol: address.protocol === 'https:' ? 'https' : 'http',
    hostname: address.host,
    isDomain: true,
    port: '80',
  };
  return {
    bigClass: { ...server, learnReport: address.origin, cloudLivePrefix: `${address.origin}/live` },
    entrance: { ...server },
    publicClass: { ...server, liveComponent: address.origin },
    liveStream: { ...server },
    aliveClient: { ...server },
    interactive: { ...server },
    admin: { ...server },
  };
}

export function serverTable(config: Partial<LocalConfig>): ServerTable | undefined {
  if (config.platform) return platformTable(config.platform);
  return ENVIRONMENTS[config.environment ?? 'current'];
}

/** All servers of the running environment, those that answers name included; "*" stands for any name or port. */
export function serverOrigins({ platform }: Partial<LocalConfig>): string {
  return platform ? new URL(platform).origin : `http://*.${DOMAIN}:*`;
}

/** The cloud behind rooms and files. The operator's classes outgrow a single server. */
export function cloudName({ cloud, platform }: Partial<LocalConfig>): string {
  return cloud ?? (platform ? 'platform' : 'tencent');
}

/** Where the named clouds keep files. */
const CLOUD_STORAGES = /\.(myqcloud\.com|tencentcos\.cn|aliyuncs\.com)$/;
const THIS_MACHINE = /^(127\.0\.0\.1|(.+\.)?localhost)$/;

/**
 * Whether a file lies with the servers of the running environment, or in a storage that its clients use. Any other
 * server would learn from it who reads a message.
 */
export function isOwnFile(config: Partial<LocalConfig>, address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname, port } = new URL(address);
  if (['data:', 'blob:'].includes(protocol)) return true;
  if (cloudName(config) !== 'platform' && CLOUD_STORAGES.test(hostname)) return true;
  if (!config.platform) return hostname.endsWith(`.${DOMAIN}`);
  const platform = new URL(config.platform);
  const isSameHost =
    hostname === platform.hostname || (THIS_MACHINE.test(hostname) && THIS_MACHINE.test(platform.hostname));
  return isSameHost && port === platform.port;
}

/** Addresses that belong to no section. */
export interface ServiceAddresses {
  /** Takes the reports of what happens in lives and classes. */
  liveReport: string;
  errorMonitor: string;
  analytics: string;
  /** Messages, audio/video, whiteboard and file storage: the `server` of those layers. */
  realTime: string;
  /** Second channel of chat messages. */
  messageGateway: string;
  /** Knows who is in a live. */
  staticGateway: string;
  /** The maker's pages, for the system's browser. */
  website: string;
  helpCenter: string;
  /** Its pages on documents that can't be shown, on beauty and backgrounds without effect, on meetings in a live. */
  coursewareHelp: string;
  effectsHelp: string;
  meetingHelp: string;
  /** Articles on the tools of a live; the tool's name goes behind it. */
  toolHelp: string;
  /** Where a live that is sent on to WeChat Channels is started. */
  videoChannels: string;
  /** Errors of a live, told by the address of a picture. */
  liveErrors: string;
  /** Looks for words that nobody may write. */
  wordCheck: string;
  /** Plays recorded classes only to visitors from its own pages; a platform started here has none. */
  classVideo?: string;
}

const VIDEO_CHANNELS = 'https://channels.weixin.qq.com';

const HOST_SUFFIXES: Record<EnvironmentName, string> = { current: '', test: '-test', inside: '-inside' };

/** Students' pages stand on a host of their shop's own; "*" means those of all shops. */
export function shopOrigin(
  { environment = 'current', platform }: Partial<LocalConfig>,
  appId: string,
): string {
  if (platform) return new URL(platform).origin;
  return `https://${appId}.h5${HOST_SUFFIXES[environment] ?? ''}.${DOMAIN}`;
}

export function serviceAddresses(config: Partial<LocalConfig>): ServiceAddresses {
  if (config.platform) {
    const { origin } = new URL(config.platform);
    return {
      liveReport: `${origin}/report/alive_information`,
      errorMonitor: `${origin}/local/monitor`,
      analytics: `${origin}/local/analytics`,
      realTime: origin,
      messageGateway: origin,
      staticGateway: origin,
      website: `${origin}/local/website`,
      helpCenter: `${origin}/local/help`,
      coursewareHelp: `${origin}/local/help`,
      effectsHelp: `${origin}/local/help`,
      meetingHelp: `${origin}/local/help`,
      toolHelp: `${origin}/local/help/`,
      videoChannels: VIDEO_CHANNELS,
      liveErrors: `${origin}/error_report`,
      wordCheck: `${origin}/api/qv.scan.sensitive/1.0.0`,
    };
  }
  const suffix = HOST_SUFFIXES[config.environment ?? 'current'] ?? '';
  return {
    liveReport: `https://report${suffix}.${DOMAIN}/report/alive_information`,
    errorMonitor: `https://monitor${suffix}.${DOMAIN}/errors`,
    analytics: `https://analytics${suffix}.${DOMAIN}/events`,
    realTime: `https://realtime${suffix}.${DOMAIN}`,
    messageGateway: `http://gateway${suffix}.${DOMAIN}`,
    staticGateway: `http://static-gateway${suffix}.${DOMAIN}`,
    website: `https://www.${DOMAIN}`,
    helpCenter: `https://help.${DOMAIN}/#/index`,
    coursewareHelp: `https://help.${DOMAIN}/#/problem/detail?document_id=live-courseware`,
    effectsHelp: `https://help.${DOMAIN}/#/problem/detail?document_id=live-effects`,
    meetingHelp: `https://help.${DOMAIN}/helpCenter/problem?document_id=live-meeting`,
    toolHelp: `https://help.${DOMAIN}/#/live/`,
    videoChannels: VIDEO_CHANNELS,
    liveErrors: `https://errors${suffix}.${DOMAIN}/error_report`,
    wordCheck: `https://words${suffix}.${DOMAIN}/api/qv.scan.sensitive/1.0.0`,
    classVideo: `https://video${suffix}.${DOMAIN}`,
  };
}
