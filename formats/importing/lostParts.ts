/*
 * Compares an object with its replacement and lists, as dotted names, what the replacement lacks.
 * Top-level fields are paired first and yield whole fields or lost key markers. Then each stated
 * row list of the old object is held against the list under the same keyword in the new one.
 * Fields come before rows in the result.
 */
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { getProperty, listRows } from '../../model/objects.ts';
import { foldName } from '../sql/dialectNames.ts';
import { getLabel, nameRows } from './keepValues.ts';
import { isRows, type Row } from './pairIds.ts';
import { getGivenName, isStated, listPlaces, printSubject } from './statements.ts';

interface Replacement {
  readonly before: TreeItem;
  readonly after: TreeItem;
  readonly name: string;
}

/**
 * Names what an object has lost by being replaced: "orders.note", "orders.by_date", "orders.number (Unique)". A key, an
 * index or a check of another name is still there if it is about the same.
 */
export const nameLostParts = (target: TargetConfigs, { before, after, name }: Replacement): readonly string[] => {
  if (before === after) return [];
  const lostFields = (before.properties ?? []).flatMap((field) => {
    const path = `${name}.${field.name}`;
    const now = findField(after, field);
    // A missing field is named once; its key markers aren't listed as well.
    if (!now) return path;
    // Only true that has become falsy counts, so a marker gained is no loss.
    const isLost = (keyword: string): boolean => getProperty(field, keyword) === true && !getProperty(now, keyword);
    // A primary key of several columns is a row.
    const keys = getProperty(field, 'compositePrimaryKey') === true ? ['unique'] : ['primaryKey', 'unique'];
    return keys.filter(isLost).map((keyword) => `${path} (${getLabel({ target }, field, keyword)})`);
  });

  const listKeys = (item: TreeItem, row: Row): readonly string[] => {
    const given = getGivenName(target, row);
    const subject = printSubject(row, { target, places: listPlaces(item) });
    // One shared key is enough: a renamed index with the same subject stays known, and so does one
    // that keeps its name with another subject. Unnamed rows have their subject alone.
    return given === undefined ? [subject] : [foldName(target, given), subject];
  };
  const lostRows = Object.entries(before).flatMap(([keyword, rows]) => {
    if (!isStated(keyword, before) || !isRows(rows)) return [];
    const left = listRows(getProperty(after, keyword)) as readonly Row[];
    const known = new Set(left.flatMap((row) => listKeys(after, row)));
    const lost = rows.filter((row) => !listKeys(before, row).some((key) => known.has(key)));
    return nameRows({ target }, lost, { names: [name], keyword, owner: before });
  });
  return [...lostFields, ...lostRows.map((row) => row.name)];
};

/**
 * The id goes first, so a renamed field is still found; the name catches one that came back under
 * a new id.
 */
const findField = ({ properties = [] }: TreeItem, { id, name }: Field): Field | undefined =>
  indexById(properties).get(id) ?? properties.find((field) => field.name === name);
