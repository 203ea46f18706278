/*
 * Collects the factories of the server's hubs and areas in two lists. It calls none of them:
 * whoever reads the lists decides when each is created and with what.
 */
import type { AreaFactory } from './contract';
import { drive } from './areas/drive/drive';
import { feedback } from './areas/feedback';
import { lessons } from './areas/lessons';
import { live } from './areas/live/live';
import { lives } from './areas/lives';
import { login } from './areas/login/login';
import { phoneUpload } from './areas/pages/phone-upload';
import { otherPages, staticPages } from './areas/pages/static-pages';
import { pictures } from './areas/pictures';
import { room } from './areas/room/room';
import { startUp } from './areas/start-up';
import { storage } from './areas/storage';
import { updates } from './areas/updates';
import { createAvHub } from './hubs/av/av';
import { createBoardHub } from './hubs/board/board';
import { createGatewayHub } from './hubs/gateway';
import { createImHub } from './hubs/im/im';

/** All modules of the server; a new hub or area is registered here. */

export const HUBS: AreaFactory[] = [createImHub, createGatewayHub, createAvHub, createBoardHub];

/**
 * The array keeps this order, so a reader that walks it meets `otherPages` after all other areas.
 * Add a new area above it to keep that so.
 */
export const AREAS: AreaFactory[] = [
  login,
  startUp,
  updates,
  lessons,
  lives,
  drive,
  room,
  live,
  storage,
  feedback,
  pictures,
  staticPages,
  phoneUpload,
  otherPages,
];
