import { capitalize } from '../../common/capitalize.ts';
import { getFileName } from '../../common/fileName.ts';
import { isEqual } from '../../common/records.ts';
import { shortenList } from '../../common/shortenList.ts';
import { findText, getTargetText, getText, type TextKey, type Wording } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { omit, textOf } from '../../model/objects.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { joinEdges } from '../../modelling/relationships/edges.ts';
import type { FailedFile, ReadFile } from './channels.ts';
import { formats } from './formats.ts';
import type { ImportedModel } from './importParts.ts';
import type { Place } from '../reading/readFailure.ts';
import type { ReadWarning } from '../reading/reader.ts';

/** A warning with its file. */
export interface ImportWarning extends ReadWarning {
  readonly place: Place & { readonly file: string };
}

/** What is said of a file that several others refer to stands there once. */
export const listWarnings = (files: readonly ReadFile[]): readonly ImportWarning[] => {
  const told = new Set<string>();
  return files.flatMap(({ path, lineage, result: { warnings = [] } }) => {
    const placed = warnings.map((warning) => ({
      ...warning,
      // Of several files that belong together, nobody may know which one is meant.
      place: { ...warning.place, file: warning.place?.file ?? lineage?.path ?? path },
    }));
    const news = placed.filter((warning) => !told.has(printWarning(warning)));
    for (const warning of news) told.add(printWarning(warning));
    return news;
  });
};

const printWarning = ({ place: { file, line, column }, message }: ImportWarning): string =>
  [file, line, column, message].join('\n');

/** "orders.sql, line 12: …" */
export const describeWarning = ({ place, message }: Pick<ImportWarning, 'place' | 'message'>): string => {
  const { file, line, column } = place;
  const where = [
    getFileName(file),
    line && getText('IMPORT___AT_LINE', { line }),
    column && getText('IMPORT___AT_COLUMN', { column }),
  ];
  return `${where.filter(Boolean).join(', ')}: ${message}`;
};

/** One warning may name thousands of objects. The log gets them all, a screen only the first. */
export const shortenWarning = (warning: ImportWarning): ImportWarning => {
  const { message } = warning;
  if (message.length <= longestShown) return warning;

  const start = message.slice(0, longestShown).replace(/\s\S{0,80}$/, '');
  return { ...warning, message: getText('IMPORT___REST_IN_LOG', { start }) };
};

const longestShown = 400;

interface ImportedInto extends Pick<
  ImportedModel,
  'changedIds' | 'goneNames' | 'onlyNames' | 'knownCount' | 'returnedNames' | 'missedNames'
> {
  readonly before: Model;
  readonly after: Model;
  /** The formats that nobody has chosen. */
  readonly readAs?: readonly string[];
  /** For the log. A screen shows only the first names of a list. */
  readonly hasAllNames?: boolean;
}

/** "Gone from the source since it was last read, and kept in the model: orders.note" */
export const describeGone = (
  target: Wording,
  { goneNames }: Pick<ImportedModel, 'goneNames'>,
  mostNames = 100,
): readonly string[] =>
  goneNames.length > 0
    ? [getTargetText(target, 'IMPORT___GONE', { names: shortenList(goneNames, mostNames).join(', ') })]
    : [];

/** Describes what an import has changed: "Imported. Tables: 16, Views: 7", "Changed. Tables: 2 (orders, users)". */
export const describeImported = (
  target: Wording,
  { before, after, readAs = [], hasAllNames = false, ...imported }: ImportedInto,
): string => {
  const { changedIds, onlyNames, knownCount, returnedNames, missedNames } = imported;
  const changed = new Set(changedIds);
  const kinds = countedLists.map(([text, getItems]) => {
    const old = indexById(getItems(before));
    const items = getItems(after) ?? [];
    const isChanged = (item: TreeItem): boolean =>
      (changed.has(item.id) || [listRelationships, listExternal].includes(getItems)) &&
      !isEqual(withoutNotes(old.get(item.id)), withoutNotes(item));
    return {
      // Some targets say "table(s)", for sentences without a number.
      name: capitalize(getTargetText(target, text)).replace(/\(s\)$/, 's'),
      added: items.filter(({ id }) => !old.has(id)),
      changed: items.filter((item) => old.has(item.id) && isChanged(item)),
    };
  });
  const count = (key: 'added' | 'changed', describe: (items: readonly TreeItem[]) => string): readonly string[] => {
    const counts = kinds.flatMap(({ name, [key]: items }) =>
      items.length > 0 ? getTargetText(target, 'IMPORT___COUNT', { name, count: describe(items) }) : [],
    );
    // Containers are only counted if nothing else was imported.
    return counts.length > 1 ? counts.filter((text) => !text.startsWith(`${kinds.at(-1)?.name}:`)) : counts;
  };
  const added = count('added', ({ length }) => String(length)).join(', ');
  const join = (names: readonly string[]): string => (hasAllNames ? names : shortenList(names)).join(', ');
  const tell = (text: TextKey, names: readonly string[]): readonly string[] =>
    names.length > 0 ? [getTargetText(target, text, { names: join(names) })] : [];
  const edited = count('changed', (items) => `${items.length} (${join(items.map(getName))})`);
  const gone = describeGone(target, imported, hasAllNames ? Infinity : undefined);
  const nothing = gone.length > 0 ? 'IMPORT___NOTHING_ELSE' : 'IMPORT___NOTHING_NEW';
  const [first = getTargetText(target, nothing), ...others] = [
    ...(added ? [getTargetText(target, 'IMPORT___IMPORTED', { counts: added })] : []),
    ...(edited.length > 0 ? [getTargetText(target, 'IMPORT___CHANGED', { counts: edited.join(', ') })] : []),
    ...tell('IMPORT___MISSED', missedNames),
  ];
  const formats = [...new Set(readAs)].join(', ');
  return [
    ...gone,
    formats ? getTargetText(target, 'IMPORT___READ_AS', { imported: first, formats }) : first,
    ...others,
    ...tell('IMPORT___RETURNED', returnedNames),
    ...tell('IMPORT___ONLY_IN_MODEL', onlyNames),
    ...(knownCount > 0 ? [getTargetText(target, 'IMPORT___STILL_ONLY_IN_MODEL', { count: knownCount })] : []),
  ].join('\n');
};

/** How a server has an object is only noted for the next script, and no change to a person. */
const withoutNotes = (item: TreeItem | undefined): object => omit<object>(item ?? {}, ['quorvelanMeta']);

type GetItems = (model: Model) => readonly TreeItem[] | undefined;

/** An edge of a graph has changed when its fields have. */
const listRelationships: GetItems = (model) => model.relationships && joinEdges(model, model.relationships);

const listExternal: GetItems = ({ externalDefinitions }) => externalDefinitions?.properties;

const countedLists: readonly (readonly [TextKey, GetItems])[] = [
  ['MODAL_WINDOW___CONTAIN_COLLECTIONS', ({ collections }) => collections],
  ['MODAL_WINDOW___VIEWS_LABEL', ({ views }) => views],
  ['MODAL_WINDOW___RELATIONSHIPS_LABEL', listRelationships],
  ['CENTRAL_PANE___TAB_MODEL_DEFINITIONS', ({ definitions }) => definitions?.properties],
  ['CENTRAL_PANE___TAB_EXTERNAL_DEFINITIONS', listExternal],
  ['OBJECT___BROWSER_BUCKET', ({ buckets }) => buckets],
];

/** Warnings without names of objects: they only say that something is missing. */
export const listNotes = (warnings: readonly ImportWarning[]): readonly ImportWarning[] =>
  warnings.filter(({ names, changed }) => !names && !changed);

export interface FailureTexts {
  readonly type: 'warning' | 'error';
  readonly title: string;
  readonly message: string;
}

/** One line for each file that failed, of the `fileCount` that were chosen. */
export const describeFailures = (failures: readonly FailedFile[], fileCount: number): FailureTexts => {
  const isWarning = ({ error }: FailedFile): boolean => error['type'] === 'warning';
  const type = failures.every(isWarning) ? 'warning' : 'error';
  const lines = failures.map((failure, index) => {
    const { message, place = {} } = failure.error as { readonly message: string; readonly place?: Place };
    const mark = type === 'error' && isWarning(failure) ? '[warning]: ' : '';
    const line = describeWarning({ place: { ...place, file: place.file ?? failure.path }, message: mark + message });
    return `${index + 1}) ${line}`;
  });
  const heading = type === 'error' && fileCount > 1 ? [getText('ERROR_MODAL__RE_FILES')] : [];

  return {
    type,
    title: type === 'warning' ? getWarningTitle(failures) : getErrorTitle(failures),
    message: [...heading, ...lines].join('\n'),
  };
};

const getWarningTitle = ([first, ...others]: readonly FailedFile[]): string =>
  (others.length === 0 && textOf(first?.error['title'])) || getText('MODAL_WINDOW___WARNING');

const getErrorTitle = ([first, ...others]: readonly FailedFile[]): string => {
  if (!first || others.some(({ format }) => format !== first.format)) {
    return getText('MODAL_WINDOW___ERROR_READING_MULTIPLE_FILE_TYPES_DATA');
  }
  const { failureTitle, failuresTitle = failureTitle } = formats[first.format];
  if (others.length > 0) return findText(undefined, failuresTitle) ?? '';

  return textOf(first.error['title']) ?? findText(undefined, failureTitle) ?? '';
};
