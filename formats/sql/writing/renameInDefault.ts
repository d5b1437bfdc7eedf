import type { Container } from '../../../model/container.ts';
import type { Entity } from '../../../model/entity.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, listRows, textOrEmpty } from '../../../model/objects.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { quoteLike, replaceNames, splitIntoTokens, toName } from './expressions.ts';

interface Origin {
  readonly before: Model;
  readonly model: Model;
  /** The table, as it was. */
  readonly old: Entity;
}

/** The default of a column that counts with a sequence, with today's names of that and of its schema. */
export const renameInDefault = (text: string, origin: Origin): { readonly text: string } => ({
  text: isNextNumber(text)
    ? text.replaceAll(sequencePath, (path: string) => renameSequence(path, { text, ...origin }))
    : text,
});

/** The tables in which a default may name a sequence otherwise than before. */
export const findUsersOfRenamedSequences = (model: Model, before: Model): readonly Entity[] => {
  const isRenamed = (container: Container): boolean => {
    const old = indexById(before.buckets).get(container.id);
    const isSame =
      old === undefined ||
      old === container ||
      (getNameInDatabase(old) === getNameInDatabase(container) && listSequences(old) === listSequences(container));
    return !isSame && listRows(listSequences(old)).length > 0;
  };
  if (model.buckets === before.buckets || !model.buckets?.some(isRenamed)) return [];
  return (model.collections ?? []).filter(({ properties, referenceDiff }) =>
    [properties, referenceDiff?.properties].some((fields) =>
      fields?.some((field) => isNextNumber(textOrEmpty(getProperty(field, 'default')))),
    ),
  );
};

const isNextNumber = (text: string): boolean => /\bnext(?:val\b| value for\b)/i.test(text);

const listSequences = (container: Container): unknown => getProperty(container, 'sequences');

const name = String.raw`(?:\[[^\]]+\]|"[^"]+"|[\w$]+)`;
const path = String.raw`${name}(?:\.${name})*`;
/** `NEXT VALUE FOR s.q`, `nextval('s.q')` and `s.q.NEXTVAL`. */
const sequencePath = new RegExp(
  String.raw`(?<=\bnext value for\s+|\bnextval\(\s*'?)${path}|${path}(?=\.nextval\b)`,
  'gi',
);

const renameSequence = (written: string, { text, before, model, old }: Origin & { readonly text: string }): string => {
  const tokens = splitIntoTokens(written);
  const [sequenceName = '', , schemaName] = tokens.map(toName).toReversed();
  const found = (before.buckets ?? []).flatMap((schema) =>
    schemaName === undefined || nameInSmallLetters(schema) === schemaName
      ? listRows(listSequences(schema)).flatMap((row) =>
          textOrEmpty(row['name']).toLowerCase() === sequenceName ? { schema, row } : [],
        )
      : [],
  );
  // Without a schema, one beside the table comes first.
  const near = found.filter(({ schema }) => schema.id === old.bucketId);
  const [meant, ...others] = near.length > 0 ? near : found;
  const schema = meant && indexById(model.buckets).get(meant.schema.id);
  const row = schema && listRows(listSequences(schema)).find(({ id }) => id === meant.row['id']);
  if (!row || others.length > 0) return written;

  // From the last part of the path to the first, with dots between them.
  const names = [textOrEmpty(row['name']), undefined, getNameInDatabase(schema)];
  return replaceNames(written, (part, place) => {
    const now = names[tokens.length - 1 - place];
    return now && now.toLowerCase() !== part ? quoteLike(text, now) : undefined;
  });
};
