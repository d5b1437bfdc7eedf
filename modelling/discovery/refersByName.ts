import { memoize } from '../../common/memoize.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { collectTableNames } from './tableNames.ts';
import { naturalKeyWords, selfWords, synonymGroups } from './wordLists.ts';
import { listTails, readColumnName, tokenize, tokenizeTableName } from './words.ts';

interface Reference {
  readonly model: Model;
  /** The table that may be referred to, and the column of its key. */
  readonly parent: TreeItem;
  readonly key: Field;
  /** Whether the key has no other column. */
  readonly isWhole: boolean;
  readonly column: Field;
  readonly isInParent: boolean;
}

/**
 * Whether a column says by its name that it refers to this key: `dept_no` does, and `specialty_name`. A `name` or `code`
 * is what the rows of its own table are called.
 */
export const refersByName = ({ model, parent, key, isWhole, column, isInParent }: Reference): boolean => {
  const [own, ofKey] = [column, key].map((item) => readColumnName(tokenize(getNameInDatabase(item)))) as [Name, Name];
  const [name, keyName] = [own, ofKey].map(({ stem }) => stem.join('')) as [string, string];
  if (name === '' || own.ending !== ofKey.ending) return false;

  const { words, name: table } = readTableName(parent);
  const names = listTableNames(model.collections ?? []);
  const isOfOther = name !== table && names.whole.has(name);
  if (isInParent) return !isOfOther && namesOtherRow(own, words);
  // Where doctors have the key of a person, a `person_id` elsewhere is any person's.
  if (name === keyName && !isOfOther && (own.ending !== '' || naturalKeyWords.has(name))) return true;
  if (name === table + keyName || (name === table && isWhole)) return true;

  // `dept_id` refers to the departments, unless others may be meant.
  const isCalledAfterKey = keyName === '' || name.endsWith(keyName);
  const short = own.stem.slice(0, own.stem.length - ofKey.stem.length);
  if (!isCalledAfterKey || short.length === 0 || short[0]?.[0] !== words[0]?.[0]) return false;
  return !names.whole.has(short.join('')) && String(names.findLongForms(short)) === table;
};

/** Whether a column is called after another row of its table: `parent_id`, or `main_category_id` in the categories. */
const namesOtherRow = ({ stem }: Name, table: readonly string[]): boolean => {
  const name = stem.join('');
  // A department's manager is an employee.
  const roles = synonymGroups.filter((group) => group.roles.has(name));
  if (selfWords.has(name)) return roles.every(({ tables }) => tables.includes(table.at(-1) ?? ''));
  return listTails(stem).slice(1).includes(table.join(''));
};

/** Whether a column is called what many tables call one of their own: `name`, `code` or `id`. */
export const isCalledLikeMany = (column: Field): boolean => {
  const { stem } = readColumnName(tokenize(getNameInDatabase(column)));
  return stem.length === 0 || /^(name|title|label|description)$/.test(stem.join(' '));
};

type Name = ReturnType<typeof readColumnName>;

const listTableNames = memoize((tables: readonly TreeItem[]) => collectTableNames(tables.map(readTableName)));

const readTableName = (table: TreeItem) => {
  const words = tokenizeTableName(getNameInDatabase(table));
  return { words, name: words.join('') };
};
