import type { Id } from '../../model/ids.ts';
import type { Digest, Statement } from '../../model/sourceDigest.ts';

/**
 * What a source says of an object as a whole, and not of a value in it. The digests of all models have these words: by
 * another one, the next import would take everything for news.
 */
interface ObjectNotes {
  readonly name: string;
  /** The places of its fields. */
  readonly 'primary key': readonly string[];
  /** Where the source has a field of the model, by which it is found again under any name. */
  readonly [field: `id ${Id}`]: string | undefined;
  /** The names of what it joins. */
  readonly [ends: `foreign key ${string}`]: string;
  /** Whether a database has described the object. */
  readonly 'kind of source': string;
  /** The name of its script. */
  readonly source: string;
  /** Where a database has it. */
  readonly schema: string;
  /** Where a server lists it: the names of the server, of the container, and its own. */
  readonly container: readonly string[];
  readonly listed: readonly string[];
}

export const note = <Subject extends keyof ObjectNotes>(subject: Subject, value: ObjectNotes[Subject]): Statement => ({
  place: placeOf(subject),
  value,
});

export const placeOf = (subject: keyof ObjectNotes): string => `/ ${subject}`;

/** What only databases and their scripts say. */
export const placesOfDatabase = (['kind of source', 'source', 'schema', 'container', 'listed'] as const).map(placeOf);

// A schema tells all rules for its documents, and a database all of its columns. So what either doesn't say any more is
// over, unless the other one has said it.
export const ofDatabase = note('kind of source', 'database');
export const ofNoDatabase = note('kind of source', placeOf('kind of source'));

/** Models of earlier versions only know where their tables came from. */
export const isOfNoDatabase = (digest: Digest): boolean =>
  digest.hasSaid(ofNoDatabase) || placesOfDatabase.every((place) => !digest.has(place));
