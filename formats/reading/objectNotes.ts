import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import {
  placeOfNote,
  findEntry,
  getSourceNotes,
  joinDigests,
  readDigest,
  unknownSource,
  withoutPlacesOf,
  type Digest,
  type SourceNotes,
  type Statement,
} from '../../model/sourceDigest.ts';

/**
 * What a source says of an object as a whole, and not of a value in it. The digests of all models have these words: by
 * another one, the next import would take everything for news.
 */
interface ObjectNotes {
  readonly name: string;
  /** Where a migration has taken it away, as notes have its schema and name. Another object may be there since. */
  readonly [name: `former ${string}`]: true;
  /** Where a migration has taken a column away in the same manner. */
  readonly [field: `left ${Id} ${string}`]: true;
  /** The places of its fields. */
  readonly 'primary key': readonly string[];
  /** Where the source has a field of the model, by which it is found again under any name. */
  readonly [field: `id ${Id}`]: string | undefined;
  /** The names of what it joins. */
  readonly [ends: `foreign key ${string}`]: string;
  /** Where a database has it. */
  readonly schema: string;
  /** What the source has lost and the model has kept, since that was named, and whether there is any. */
  readonly [item: `kept ${Id}`]: boolean;
  readonly kept: true;
  /** The folder of a script, which is noted of the model as a whole. */
  readonly folder: string;
  /** The same for whether the application has written the script. */
  readonly written: true;
  /** The same for the `typeMapping` with which it was read last. */
  readonly 'type mapping': number;
  /** Where a server lists it: the names of the server, of the container, and its own. */
  readonly container: readonly string[];
  readonly listed: readonly string[];
}

export const note = <Subject extends keyof ObjectNotes>(subject: Subject, value: ObjectNotes[Subject]): Statement => ({
  place: placeOf(subject),
  value,
});

export const placeOf = (subject: keyof ObjectNotes): string => placeOfNote(subject);

/**
 * Goes up whenever readers give other types to the same words. Notes have types as the model got them, so the next reading
 * of a source that has said nothing new differs from them. Those of the first mapping don't name it.
 */
const typeMapping = 1;

export const noteOfMapping: Statement = {
  place: placeOf('type mapping'),
  value: typeMapping > 1 ? typeMapping : undefined,
};

/** What only databases and their scripts say. */
export const placesOfDatabase = (['schema', 'container', 'listed'] as const).map(placeOf);

/** The source that is read, or none while the model is only asked for what sources call its objects. */
export interface NotedSource {
  readonly source?: string | undefined;
  readonly isOfDatabase?: boolean | undefined;
  readonly isSchema?: boolean | undefined;
}

/** Begins the names of sources that have only documents. */
export const markOfDocuments = '..';

/** What the source that is read has said of an object so far, and in other places what others have said. */
export interface ObjectDigest extends Digest {
  readonly own: Digest;
  readonly others: Digest;
  /**
   * Whether only this source has said it. Then it is over where the source doesn't say it any more: it isn't for one to
   * take back what another one still says.
   */
  readonly isAlone: (statement: Statement) => boolean;
}

export const readNotes = (model: Model, id: Id, source: NotedSource): ObjectDigest => {
  const texts = splitNotes(getSourceNotes(model, id), source);
  // Not all that documents happen to have is required: a schema settles what they have only shown.
  const bySettled = Map.groupBy(
    Object.entries(texts.others),
    ([other]) => Boolean(source.isSchema) && other.startsWith(markOfDocuments),
  );
  const join = (isSettled: boolean): string => (bySettled.get(isSettled) ?? []).map(([, text]) => text).join('');
  const [shown, ofOthers] = [join(true), join(false)];
  const ownText = texts.own || shown;
  const added = withoutPlacesOf(ofOthers + shown, ownText);
  const own = readDigest(ownText);
  const others = readDigest(ofOthers);
  const all = shown ? readDigest(ofOthers + shown) : others;
  return {
    ...(added ? readDigest(ownText + added) : own),
    own,
    others,
    // Each source has its own place for a field.
    findPlaces: (value) => [...new Set([own, all].flatMap((digest) => digest.findPlaces(value)))],
    isAlone: (statement) => own.hasSaid(statement) && !others.hasSaid(statement),
  };
};

/** What a source has said of an object itself, and what all others have. */
export const splitNotes = (
  { [unknownSource]: earlier = '', ...notes }: SourceNotes,
  { source = unknownSource, isOfDatabase = false }: NotedSource,
): { readonly own: string; readonly others: SourceNotes } => {
  const { [source]: own = '', ...others } = notes;
  if (!earlier) return { own, others };
  return source !== unknownSource && isOfKind(earlier, isOfDatabase)
    ? { own: joinDigests(own, earlier), others }
    : { own, others: { ...others, [unknownSource]: earlier } };
};

/**
 * Notes that name no source belong to the first that is read. But what a schema has said isn't for a database to take
 * back, nor the other way round.
 */
const isOfKind = (text: string, isOfDatabase: boolean): boolean => {
  const digest = readDigest(text);
  if (!digest.has(placeOf('primary key'))) return true;
  const kind = '/ kind of source';
  const isOfSchema = digest.hasSaid({ place: kind, value: kind }) || ![kind, ...placesOfDatabase].some(digest.has);
  return isOfSchema !== isOfDatabase;
};

/** The notes that tell this of an object: those of the source that is read, or else those of all others. */
export const listNotes = (model: Model, id: Id, place: string, { source }: NotedSource = {}): readonly string[] => {
  const notes = Object.entries(getSourceNotes(model, id)).filter(([, text]) => findEntry(text, place));
  const own = notes.filter(([each]) => each === source);
  return (own.length > 0 ? own : notes).map(([, text]) => text);
};

/** The schema and the name that a source has noted of an object. */
export const printOrigin = (notes: string): string =>
  [placeOf('schema'), placeOf('name')].map((place) => findEntry(notes, place)).join(' ');

/** Whether a migration has renamed or moved the object since. */
export const isFormerName = (model: Model, id: Id, notes: string): boolean => {
  const place = placeOf(`former ${printOrigin(notes)}`);
  return Object.values(getSourceNotes(model, id)).some((text) => findEntry(text, place));
};
