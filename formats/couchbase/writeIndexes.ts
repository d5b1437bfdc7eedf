import type { Container } from '../../model/container.ts';
import type { Model } from '../../model/model.ts';
import { getFirstRow, listRows, textOf } from '../../model/objects.ts';
import { getItemPathById } from '../../modelling/fieldIndex.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getDocumentPath, isMember } from '../../modelling/keys/documentPaths.ts';
import { toNumber } from '../jsonSchema/validValues.ts';
import { commentInline } from '../writing/comments.ts';
import { isItemActivated } from '../writing/deactivated.ts';

type Values = Readonly<Record<string, unknown>>;

/** An index without a name or without keys is left out. */
export const writeIndexes = (model: Model, container: Container, bucketName: string): readonly string[] =>
  listRows(container['indexes']).flatMap((index) => {
    const name = textOf(index['indxName']);
    const keys = getKeys(model, index);
    if (!name || !keys) return [];

    const statement = [
      `CREATE ${index['indxType'] === 'Primary' ? 'PRIMARY ' : ''}INDEX ${quoteName(name.replace(/[^\w#-]/g, '_'))}`,
      `ON ${quoteName(bucketName)} ${keys.text}`,
      getAdditionalOptions(model, index),
    ];
    const text = `${statement.filter(Boolean).join('\n\t')};`;
    return keys.isActivated && isItemActivated(index) && isItemActivated(container) ? text : commentInline(text);
  });

/** A backslash begins an escape there, as in a text. */
export const quoteName = (name: string): string =>
  `\`${JSON.stringify(name).slice(1, -1).replaceAll('\\"', '"').replaceAll('`', '``')}\``;

interface Term {
  readonly text: string;
  readonly isActivated: boolean;
}

const getKeys = (model: Model, index: Values): Term | undefined => {
  const { indxType, indxKey, functionExpr, arrayExpr, metadataExpr } = index;
  if (indxType === 'Array') return listTerms(toTerms(arrayExpr));
  if (indxType === 'Metadata') return listTerms(toTerms(metadataExpr));
  if (indxType !== 'Secondary') return { text: '', isActivated: true };

  // Earlier servers know no order.
  const hasOrder = !/^v[34]\./.test(model.dbVersion ?? '');
  const keys = listRows(indxKey).flatMap((key) => {
    const order = hasOrder ? orders.get(key['type']) : undefined;
    return writeKey(model, key).map((term) => (order ? { ...term, text: `${term.text} ${order}` } : term));
  });
  return listTerms([...keys, ...toTerms(functionExpr)]);
};

const orders = new Map<unknown, string>([
  ['ascending', 'ASC'],
  ['descending', 'DESC'],
]);

const toTerms = (expression: unknown): readonly Term[] => {
  const text = textOf(expression)?.trim();
  return text ? [{ text, isActivated: true }] : [];
};

/** Without those that are deactivated, unless all are. */
const listTerms = (terms: readonly Term[]): Term | undefined => {
  const active = terms.filter(({ isActivated }) => isActivated);
  const listed = (active.length > 0 ? active : terms).map(({ text }) => text);

  return listed.length > 0 ? { text: `(${listed.join(',')})`, isActivated: active.length > 0 } : undefined;
};

/** A key that no field stands for is a path of names, or an expression that was typed as such. */
const writeKey = (model: Model, { path, keyId, name }: Values): readonly Term[] => {
  const ids = Array.isArray(path) ? path.map(String) : keyId ? getItemPathById(String(keyId), model.collections) : [];
  const found = getDocumentPath(model, ids);
  if (!found) return toTerms(/[`(]/.test(String(name)) ? name : textOf(name)?.split('.').map(quoteName).join('.'));

  const steps = found.fields.map((field, place) => {
    if (field['arrayItem'])
      return `[${Math.max(found.fields[place - 1]?.properties?.findIndex(({ id }) => id === field.id) ?? 0, 0)}]`;
    return isMember(field) ? `.${quoteName(getNameInDatabase(field))}` : '';
  });
  // A document's key stands outside of it.
  const text = found.fields.at(-1)?.['key'] === true ? 'META().id' : steps.join('').replace(/^\./, '');
  return [{ text, isActivated: found.isActivated }];
};

const getAdditionalOptions = (model: Model, index: Values): string => {
  const { indxType, partitionByHash, partitionByHashKeys, partitionByHashExpr, whereClause, usingGSI } = index;
  const byKeys = partitionByHash === 'Keys' ? listRows(partitionByHashKeys).flatMap((key) => writeKey(model, key)) : [];
  const partition = listTerms(partitionByHash === 'Expression' ? toTerms(partitionByHashExpr) : byKeys);
  const [filter] = indxType === 'Primary' ? [] : toTerms(whereClause);

  return [
    partition?.isActivated && `PARTITION BY HASH ${partition.text}`,
    filter && `WHERE ${filter.text}`,
    usingGSI && 'USING GSI',
    getWithClause(getFirstRow(index['withOptions'])),
  ]
    .filter(Boolean)
    .join('\n\t');
};

const getWithClause = (options: Values): string => {
  const nodes = listRows(options['nodes']).flatMap(({ nodeName }) => textOf(nodeName) || []);
  const members = JSON.stringify({
    defer_build: options['defer_build'] === true || undefined,
    num_replica: toNumber(options['num_replica']),
    nodes: nodes.length > 0 ? nodes : undefined,
  });

  return members === '{}' ? '' : `WITH${members}`;
};
