import type { Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { collectTableNames } from './tableNames.ts';
import { selfWords } from './wordLists.ts';
import { readColumnName, tokenize, tokenizeTableName } from './words.ts';

interface Reference {
  readonly model: Model;
  /** The table that may be referred to, and the column of its key. */
  readonly parent: TreeItem;
  readonly key: Field;
  readonly column: Field;
  readonly isInParent: boolean;
}

/**
 * Whether a column says by its name that it refers to this key: `dept_no` does, and `specialty_name`. A `name` or `code`
 * is what the rows of its own table are called.
 */
export const refersByName = ({ model, parent, key, column, isInParent }: Reference): boolean => {
  const [own, ofKey] = [column, key].map((item) => readColumnName(tokenize(getNameInDatabase(item)))) as [Name, Name];
  const [name, keyName] = [own, ofKey].map(({ stem }) => stem.join('')) as [string, string];
  if (name === '' || own.ending !== ofKey.ending) return false;

  const { words, name: table } = readTableName(parent);
  if (isInParent) return selfWords.has(name) || (name !== table && name.endsWith(table));
  if (name === keyName) return own.ending !== '';
  if (name === table + keyName) return true;

  // `dept_id` refers to the departments, unless others may be meant.
  const isCalledAfterKey = keyName === '' || name.endsWith(keyName);
  const short = own.stem.slice(0, own.stem.length - ofKey.stem.length);
  if (!isCalledAfterKey || short.length === 0 || short[0]?.[0] !== words[0]?.[0]) return false;
  const names = collectTableNames((model.collections ?? []).map(readTableName));
  return !names.whole.has(short.join('')) && String(names.findLongForms(short)) === table;
};

/** Whether a column is called what many tables call one of their own: `name`, `code` or `id`. */
export const isCalledLikeMany = (column: Field): boolean => {
  const { stem } = readColumnName(tokenize(getNameInDatabase(column)));
  return stem.length === 0 || /^(name|title|label|description)$/.test(stem.join(' '));
};

type Name = ReturnType<typeof readColumnName>;

const readTableName = (table: TreeItem) => {
  const words = tokenizeTableName(getNameInDatabase(table));
  return { words, name: words.join('') };
};
