/*
 * Turns table options that are stored as script text into an object with the keywords of the
 * target. The text is split into options, the name of each is matched with a descriptor, and its
 * value is read as a map, text, boolean or number. Options that can't be matched are gathered as
 * text under `other`.
 */
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { getConfigByKeyword } from '../../../config/descriptors/search.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getNewGuid } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { mapEntities } from './eachEntity.ts';

/** The options of a table, if its target has an input for each. */
export const findTableOptions = (target: TargetConfigs): readonly PropertyDescriptor[] | undefined =>
  getConfigByKeyword(target.collectionLevelConfigJSON, 'tableOptions')?.structure;

/** Older files have the options as the text of a script: "gc_grace_seconds = 600 AND comment = 'BRAND'". */
export const transformTableOptionsFromStringToObject = (model: Model, target: TargetConfigs): Model =>
  mapEntities(model, (entity) => {
    const { tableOptions } = entity;
    if (typeof tableOptions !== 'string') return entity;

    // If the target has no descriptors for these options, the list is empty and all of them end up
    // in `other`.
    return {
      ...entity,
      tableOptions: { id: getNewGuid(), ...readOptions(tableOptions, findTableOptions(target) ?? []) },
    };
  });

const readOptions = (text: string, descriptors: readonly PropertyDescriptor[]): object => {
  const byName = new Map(descriptors.map((descriptor) => [simplify(descriptor.fieldKeyword ?? ''), descriptor]));
  const values: Record<string, unknown> = {};
  const others: string[] = [];
  for (const option of splitOptions(text)) {
    const [name = '', ...rest] = option.split('=');
    // The table of keywords is the second try, for names that differ in more than underscores and
    // case: dclocal_read_repair_chance only matches by way of localReadRepairChance.
    const descriptor = byName.get(simplify(name)) ?? byName.get(simplify(keywordsByOption.get(name.trim()) ?? ''));
    // A value may contain further equals signs, so the parts after the first one are joined again.
    const value = rest.join('=').trim();
    if (descriptor?.fieldKeyword && value) values[descriptor.fieldKeyword] = readValue(value, descriptor);
    else others.push(option);
  }
  // Options without an input stay a text.
  return { ...values, ...(others.length > 0 && { other: others.join(' AND ') }) };
};

/** Scripts write gc_grace_seconds, plugins gcGraceSeconds. */
const simplify = (name: string): string => name.replaceAll('_', '').trim().toLowerCase();

const keywordsByOption: ReadonlyMap<string, string> = new Map([
  ['dclocal_read_repair_chance', 'localReadRepairChance'],
  ['default_time_to_live', 'defaultTtl'],
  ['bloom_filter_fp_chance', 'bloomFilterFalsePosChance'],
  ['memtable_flush_period_in_ms', 'memtableFlushPeriod'],
]);

const splitOptions = (text: string): readonly string[] => {
  const options = [''];
  // Quoted texts and whole words are single pieces, so neither 'a AND b' in quotes nor the end of
  // BRAND splits an option. The last alternative takes any other character, line breaks included,
  // so that nothing between the pieces is dropped. Only AND in capitals separates.
  for (const [piece] of text.matchAll(/'[^']*'|"[^"]*"|\w+|[^]/g)) {
    options.push(piece === 'AND' ? '' : `${options.pop()}${piece}`);
  }
  return options.map((option) => option.trim()).filter(Boolean);
};

const readValue = (text: string, { structure }: PropertyDescriptor): unknown => {
  if (structure) return { id: getNewGuid(), ...readMap(text, structure) };
  // Quotes are checked before numbers, so '600' in quotes stays a text while a bare 600 becomes a
  // number. Doubled quotes inside become single ones: 'it''s' is read as it's.
  if (/^'.*'$|^".*"$/s.test(text)) return text.slice(1, -1).replaceAll(text.charAt(0).repeat(2), text.charAt(0));
  if (text === 'true' || text === 'false') return text === 'true';
  return Number.isFinite(Number(text)) ? Number(text) : text;
};

/** { 'keys': 'ALL', 'rows_per_partition': 10 } */
const readMap = (text: string, descriptors: readonly PropertyDescriptor[]): object =>
  Object.fromEntries(
    [...text.matchAll(/['"](\w+)['"]\s*:\s*('[^']*'|"[^"]*"|[\w.]+)/g)].map(([, name = '', value = '']) => {
      const descriptor = descriptors.find(({ fieldKeyword = '' }) => simplify(fieldKeyword) === simplify(name));
      // This descriptor has no structure, so values inside a map are never read as maps
      // themselves. A key without a descriptor keeps its name from the script.
      return [descriptor?.fieldKeyword ?? name, readValue(value, { fieldType: 'text' })];
    }),
  );
