import { checkFeature } from '../../config/features/features.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { draftEntity } from '../documents/draftOfShape.ts';
import { defaultPatternOptions, optimizePatternFields } from '../documents/patternFields.ts';
import { getPatternQuestion } from '../documents/readDocuments.ts';
import { createInference, type Shape } from '../documents/shapes.ts';
import type { EntityDraft } from '../drafts/draft.ts';
import type { PartsRequest, ReadWarning } from '../reading/reader.ts';
import type { DatabaseProgress } from './service.ts';

export interface SampleSource {
  readonly container: string;
  readonly name: string;
  /** Called when the source is next. Yields JSON or Extended JSON, in which dates and bytes may be objects. */
  readonly documents: () => AsyncIterable<unknown> | Iterable<unknown>;
}

export interface SampledEntity<Source> {
  readonly source: Source;
  readonly draft: EntityDraft;
  /** The number of documents that were read. */
  readonly count: number;
}

export interface Sampling<Source> {
  readonly sources: readonly Source[];
  readonly request: PartsRequest;
  readonly report: (progress: DatabaseProgress) => void;
}

/** Thrown by a source if the server refuses only this one: it is left out and reported, and the others are read. */
export const createRefusal = (message: string, cause: unknown): Error =>
  Object.assign(new Error(message, { cause }), { isRefusal: true });

const isRefusal = (error: unknown): error is Error => error instanceof Error && 'isRefusal' in error;

const sourcesAtOnce = 4;
/** In milliseconds: how often a long sample reports its progress. */
const reportInterval = 2000;

/**
 * Creates a draft for each source, in their order. No document is kept, so the memory depends on the schemas, not on
 * the size of the samples. If keys look like data, the person is asked once for all entities.
 */
export const sampleEntities = async <Source extends SampleSource>({ sources, request, report }: Sampling<Source>) => {
  const { target } = request;
  const shapes: Shape[] = [];
  const refusals: { readonly name: string; readonly error: Error }[] = [];
  const waiting = sources.entries();
  let done = 0;
  const work = async () => {
    for (const [index, source] of waiting) {
      const reportSource = (message: string) =>
        report({ container: source.container, entity: source.name, message, fraction: done / sources.length });
      const reportCount = (count: number) =>
        reportSource(getTargetText(target, 'DATABASE_SESSION___SAMPLED', { count }));
      reportSource(getTargetText(target, 'DATABASE_SESSION___SAMPLING'));
      const shape = await inferShape(source, reportCount).catch((error: unknown) => {
        if (!isRefusal(error)) throw error;
        refusals.push({ name: source.name, error });
      });
      done += 1;
      if (!shape) continue;
      shapes[index] = shape;
      reportCount(shape.count);
    }
  };
  await Promise.all(Array.from({ length: sourcesAtOnce }, work));
  if (refusals[0] && refusals.length === sources.length) throw refusals[0].error;

  const converted = await offerPatternFields(request, sources, shapes);
  const warnings = refusals.map(({ name, error: { message } }): ReadWarning => ({
    message,
    skipped: 'entity',
    unreadName: name,
  }));
  const entities = sources.flatMap((source, index): SampledEntity<Source>[] => {
    const shape = converted.get(index) ?? shapes[index];
    const drafting = { target, path: source.name, warn: (warning: ReadWarning) => warnings.push(warning) };
    return shape ? [{ source, count: shape.count, draft: draftEntity(shape, drafting) }] : [];
  });
  return { entities, warnings };
};

const inferShape = async (source: SampleSource, reportCount: (count: number) => void): Promise<Shape> => {
  const { shape, add } = createInference();
  let reportedAt = Date.now();
  for await (const document of source.documents()) {
    add(document);
    if (Date.now() - reportedAt < reportInterval) continue;
    reportedAt = Date.now();
    reportCount(shape.count);
  }
  return shape;
};

/** The shapes that the person wants to be converted, by the place of their source. */
const offerPatternFields = async (
  { target, options, ask, choose }: PartsRequest,
  sources: readonly SampleSource[],
  shapes: readonly Shape[],
): Promise<ReadonlyMap<number, Shape>> => {
  if (checkFeature(target, 'disablePatternField')) return new Map();

  const settings = { ...defaultPatternOptions, ...options.settings };
  const offers = sources.flatMap(({ container, name }, index) => {
    const found = shapes[index] && optimizePatternFields(shapes[index], name, settings);
    return found ? [{ ...found, index, container, name }] : [];
  });
  if (!offers[0]) return new Map();

  const question = {
    ...getPatternQuestion(target, offers[0].example),
    unattendedAnswer: options.detectPattern === true,
  };
  const items = offers.map(({ index, container, name, example }) => ({
    id: String(index),
    name: [container, name].filter(Boolean).join('.'),
    detail: `${[example.path.slice(name.length + 1), example.keys[0]].filter(Boolean).join('.').slice(0, 40)}, …`,
  }));
  const all = items.map(({ id }) => id);
  const wanted = new Set(choose ? await choose({ ...question, items }) : (await ask(question)) ? all : []);
  return new Map(offers.filter(({ index }) => wanted.has(String(index))).map(({ index, shape }) => [index, shape]));
};
