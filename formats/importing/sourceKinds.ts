import type { Digest, Statement } from '../../model/sourceDigest.ts';
import { serverPlaces } from './serverObjects.ts';
import { containerPlace, existence } from './statements.ts';

// A schema tells all rules for its documents, and a database all of its columns. So what either doesn't say any more is
// over, unless the other one has said it.

const kindPlace = '/ kind of source';

/** Says that no database has described an object. */
export const ofNoDatabase = existence(kindPlace);

/** Says that one has. */
export const ofDatabase: Statement = { place: kindPlace, value: 'database' };

export const describeSource = (name: string): Statement => ({ place: '/ source', value: name });

/** Models of earlier versions only know where their tables came from. */
export const isOfNoDatabase = (digest: Digest): boolean =>
  digest.hasSaid(ofNoDatabase) ||
  [kindPlace, describeSource('').place, containerPlace, ...serverPlaces].every((place) => !digest.has(place));
