import { rf123 } from './123rf.ts';
import { adobeStock } from './adobe-stock.ts';
import type { Agency, AgencyServer } from './agency.ts';
import { amazingAerials } from './amazing-aerials.ts';
import { depositphotos } from './depositphotos.ts';
import { dreamstime } from './dreamstime.ts';
import { gettyImages } from './getty-images.ts';
import { pond5 } from './pond5.ts';
import { shutterstock } from './shutterstock.ts';
import { storyblocks } from './storyblocks.ts';
import { videoHive } from './video-hive.ts';

/** In the order in which they are offered. */
export const agencies: readonly Agency[] = [
  shutterstock,
  adobeStock,
  pond5,
  gettyImages,
  videoHive,
  dreamstime,
  depositphotos,
  amazingAerials,
  rf123,
  storyblocks,
];

const byName = new Map(agencies.map((agency) => [agency.name, agency]));

/** Undefined for an agency that the user has added. */
export const agencyNamed = (name: string): Agency | undefined => byName.get(name);

export const namesWhere = (is: (agency: Agency) => unknown): string[] =>
  agencies.flatMap((agency) => (is(agency) ? agency.name : []));

type SentMedia = 'photo' | 'video' | undefined;

/** Whether only a login for an agency's videos has this name. */
export const isVideoServer = (name: string): boolean => agencies.some(({ videoServer }) => videoServer?.name === name);

/** The name under which the login for such a file is saved. */
export const serverNameFor = (agency: string, mediaKind?: SentMedia): string =>
  (mediaKind === 'video' && agencyNamed(agency)?.videoServer?.name) || agency;

export const serverFor = (agency: string, mediaKind: SentMedia): AgencyServer | undefined => {
  const known = agencyNamed(agency);
  return (mediaKind === 'video' && known?.videoServer) || known?.server;
};
