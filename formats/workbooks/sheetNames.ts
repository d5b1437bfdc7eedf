import { capitalize } from '../../common/capitalize.ts';
import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findText, type TextKey } from '../../config/texts/getText.ts';

/** The sheets that hold a model, in the order in which they stand and are read. */
export const modelSheets = [
  'model',
  'containers',
  'entities',
  'entityAttributes',
  'views',
  'viewAttributes',
  'relationships',
  'relationshipAttributes',
  'definitions',
  'diagramViews',
] as const;

export type ModelSheet = (typeof modelSheets)[number];

/** The sheet with the choices for all others. Formulas name it without quotes. */
export const listSheet = 'Lists';
export const guidelineSheet = 'Guideline';
export const informationSheet = 'Application information';

/** Each sheet has the name of its objects in the target. */
export const getSheetNames = memoize((target: TargetConfigs): Readonly<Record<ModelSheet, string>> => {
  const wordOf = (key: TextKey, usual: string): string => findText(target, key) || usual;
  const fields = wordOf('DOCUMENTATION___FIELDS', 'Fields').toLowerCase();
  const wanted: Readonly<Record<ModelSheet, string>> = {
    model: wordOf('DOCUMENTATION___MODEL', 'Model'),
    containers: wordOf('DOCUMENTATION___BUCKETS', 'Containers'),
    entities: wordOf('DOCUMENTATION___COLLECTIONS', 'Entities'),
    entityAttributes: `${wordOf('DOCUMENTATION___COLLECTION', 'Entity')} ${fields}`,
    views: wordOf('DOCUMENTATION___VIEWS', 'Views'),
    viewAttributes: `${wordOf('DOCUMENTATION___VIEW', 'View')} ${fields}`,
    relationships: wordOf('DOCUMENTATION___RELATIONSHIPS', 'Relationships'),
    relationshipAttributes: `${wordOf('DOCUMENTATION___RELATIONSHIP', 'Relationship')} ${fields}`,
    definitions: wordOf('OBJECT___BROWSER_DEFINITIONS', 'Definitions'),
    diagramViews: wordOf('OBJECT___BROWSER_DIAGRAM_VIEWS', 'Diagram views'),
  };
  const taken = new Set([listSheet, guidelineSheet, informationSheet].map((name) => name.toLowerCase()));
  const names: Record<string, string> = {};
  for (const sheet of modelSheets) {
    const name = toSheetName(wanted[sheet]);
    names[sheet] = taken.has(name.toLowerCase()) ? toSheetName(`${name.slice(0, 12)} ${sheet}`) : name;
    taken.add(names[sheet].toLowerCase());
  }
  return names as Record<ModelSheet, string>;
});

/** A plugin may use names for its objects that aren't allowed for sheets. */
const toSheetName = (name: string): string =>
  capitalize(
    name
      .replace(/[[\]:*?/\\]/g, ' ')
      .replace(/^'+|'+$/g, '')
      .trim()
      .slice(0, 31)
      .trim(),
  );
