import type { Container } from '../../model/container.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getFirstRow, listRows, textOf } from '../../model/objects.ts';
import { getItemPathById } from '../../modelling/fieldIndex.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getDocumentPath, isMember } from '../../modelling/keys/documentPaths.ts';
import { toNumber } from '../jsonSchema/validValues.ts';
import { commentInline } from '../writing/comments.ts';
import { isItemActivated } from '../writing/deactivated.ts';
import { splitTokens } from './splitTokens.ts';

type Values = Readonly<Record<string, unknown>>;

/** Writes the indexes of a bucket. Those that a server would refuse are comments. Deferred ones are built together. */
export const writeIndexes = (model: Model, container: Container, bucketName: string): readonly string[] => {
  const deferred: string[] = [];
  const statements = listRows(container.indexes).map((index) => {
    const isPrimary = index['indxType'] === 'Primary';
    const indexName = textOf(index['indxName']);
    const keys = getKeys(model, index);
    const name = indexName && quoteName(indexName.replace(/[^\w#-]/g, '_'));
    const statement = [
      ['CREATE', isPrimary && 'PRIMARY', 'INDEX', name].filter(Boolean).join(' '),
      `ON ${quoteName(bucketName)} ${keys?.text ?? '()'}`,
      getAdditionalOptions(model, index),
    ];
    const text = `${statement.filter(Boolean).join('\n\t')};`;
    // A single refused statement ends the script.
    const fault =
      (!name && !isPrimary && 'Only a primary index can do without a name.') ||
      (!keys && 'This index has no keys.') ||
      (keys?.isRefused && 'An index takes one key in an array, and this one has several.');
    if (!keys || fault) return commentInline(`${fault}\n${text}`);
    if (!keys.isActivated || !isItemActivated(index) || !isItemActivated(container)) return commentInline(text);

    // A primary index without a name gets this one from the server.
    if (getFirstRow(index['withOptions'])['defer_build'] === true) deferred.push(name || '`#primary`');
    return text;
  });
  // The server doesn't use deferred indexes until they are built.
  const build = deferred.length > 0 ? [`BUILD INDEX ON ${quoteName(bucketName)} (${deferred.join(', ')});`] : [];
  return [...statements, ...build];
};

/** A backslash begins an escape in names, as in texts. */
export const quoteName = (name: string): string =>
  `\`${JSON.stringify(name).slice(1, -1).replaceAll('\\"', '"').replaceAll('`', '``')}\``;

interface Term {
  readonly text: string;
  readonly isActivated: boolean;
  readonly isRefused?: boolean;
}

const getKeys = (model: Model, index: Values): Term | undefined => {
  const { indxType, indxKey, functionExpr, arrayExpr, metadataExpr } = index;
  if (indxType === 'Array') return listTerms(toTerms(arrayExpr));
  if (indxType === 'Metadata') return listTerms(toTerms(metadataExpr));
  if (indxType !== 'Secondary') return { text: '', isActivated: true };

  // Earlier servers don't support an order.
  const hasOrder = !/^v[34]\./.test(model.dbVersion ?? '');
  const keys = listRows(indxKey).flatMap((key) => {
    const order = hasOrder ? orders.get(key['type']) : undefined;
    const attributes = [key['includesMissing'] === true && 'INCLUDE MISSING', order].filter(Boolean);
    return writeKey(model, key, true).map((term) => ({ ...term, text: [term.text, ...attributes].join(' ') }));
  });
  const terms = listTerms([...keys, ...toTerms(functionExpr)]);
  const isInArray = ({ text, isActivated }: Term) => isActivated && text.startsWith('DISTINCT ARRAY');
  return terms && { ...terms, isRefused: keys.filter(isInArray).length > 1 };
};

const orders = new Map<unknown, string>([
  ['ascending', 'ASC'],
  ['descending', 'DESC'],
]);

const toTerms = (expression: unknown): readonly Term[] => {
  const text = textOf(expression)?.trim();
  if (!text) return [];

  // Otherwise the following text would belong to the comment.
  const endsInComment = splitTokens(text).at(-1)?.startsWith('--');
  return [{ text: endsInComment ? `${text}\n` : text, isActivated: true }];
};

/** Leaves out deactivated terms, unless all of them are. */
const listTerms = (terms: readonly Term[]): Term | undefined => {
  const active = terms.filter(({ isActivated }) => isActivated);
  const listed = (active.length > 0 ? active : terms).map(({ text }) => text);

  return listed.length > 0 ? { text: `(${listed.join(',')})`, isActivated: active.length > 0 } : undefined;
};

/** Whether the name of a key without a field is an N1QL expression. Models of earlier versions don't have this mark. */
export const isExpression = (key: Values): boolean => key['isExpression'] === true || /[`(]/.test(String(key['name']));

/**
 * Writes a key without a field, which is a path of names or an expression.
 * @param ofAll whether the field is in an array, of which the index contains all values
 */
const writeKey = (model: Model, key: Values, ofAll = false): readonly Term[] => {
  const { path, keyId, name } = key;
  const ids = Array.isArray(path) ? path.map(String) : keyId ? getItemPathById(String(keyId), model.collections) : [];
  const found = getDocumentPath(model, ids);
  if (!found) return toTerms(isExpression(key) ? name : textOf(name)?.split('.').map(quoteName).join('.'));

  // A document's key is outside of the document.
  const text = found.fields.at(-1)?.key === true ? 'META().id' : writePath(found.fields, ofAll);
  return [{ text, isActivated: found.isActivated }];
};

const writePath = (fields: readonly TreeItem[], ofAll: boolean): string => {
  const arrays: string[] = [];
  let path = '';
  for (const [place, field] of fields.entries()) {
    const items = fields[place - 1]?.properties ?? [];
    if (!field.arrayItem) {
      if (isMember(field)) path += `${path && '.'}${quoteName(getNameInDatabase(field))}`;
    } else if (ofAll && items.length < 2) {
      arrays.push(path);
      path = `item${arrays.length}`;
    } else path += `[${Math.max(items.indexOf(field as Field), 0)}]`;
  }
  return arrays.reduceRight((inner, array, depth) => {
    const value = depth < arrays.length - 1 ? `(${inner})` : inner;
    return `DISTINCT ARRAY ${value} FOR item${depth + 1} IN ${array} END`;
  }, path);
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
    num_partition: toNumber(options['num_partition']),
    nodes: nodes.length > 0 ? nodes : undefined,
  });

  return members === '{}' ? '' : `WITH${members}`;
};
