/*
 * Writes the scripts of a model to files, or applies them to a server when a connection is named.
 * Both ways share their beginning: the model is opened in a window, then the kind of script, its
 * format, its level, the options and the selected objects are settled in this order, each step
 * resting on the kind chosen first. The result is one `choice`, which goes to `applyScript` or to
 * `saveScripts`. Arguments that would lead to another script than intended are thrown as errors
 * before anything is written or applied; those without effect become warnings.
 */
import { join, relative } from 'node:path';
import { shortenList } from '../../common/shortenList.ts';
import type { ScriptLevel } from '../../config/registry/scriptKind.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import { fakerLocales } from '../../config/values/fakerLocales.ts';
import type { ResultTable } from '../../formats/databases/service.ts';
import { getForwardScriptType, listFormatWords, selectByNames } from '../../formats/scripts/commandChoices.ts';
import {
  canApply,
  findFormat,
  getFileInfo,
  getKind,
  getLevels,
  hasSamples,
  listKinds,
  listTargetKinds,
  type KindChoice,
} from '../../formats/scripts/kinds.ts';
import { findDialect } from '../../formats/sql/dialectNames.ts';
import type { ScriptOptions } from '../../formats/writing/writer.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { findFakerProblems } from '../../ui/scripts/fakerProblems.ts';
import { saveScripts } from '../../ui/scripts/saveScripts.ts';
import { getTarget } from '../../ui/store/targets.ts';
import type { ForwengOptions } from './commands/forweng.ts';
import { getConnectionOfCommand } from './connectionOfCommand.ts';
import type { CommandRun } from './defineCommand.ts';
import { parseSelectedObjects } from './notations.ts';

type Run = CommandRun<ForwengOptions>;

/** The body of `forweng`. */
export const forwardEngineering = async (run: Run): Promise<void> => {
  const { options, output } = run;
  const window = await run.openWindow();
  await window.openModel(options.model);
  const target = getTarget(window.getState());
  const { mainModel: model } = window.getState();
  const isApplied = options.connectName !== undefined || options.connectFile !== undefined;
  const kind = isApplied ? chooseAppliedKind(target, run) : chooseWrittenKind({ target, model }, options);
  checkFormat(kind, options.outputType);

  const level = chooseLevel(kind, options.level);
  // A model without entities is still worth a run if definitions are asked for, or if it has
  // buckets and this kind can write scripts for them. Otherwise the command fails as for an empty
  // model.
  const hasContainers = Boolean(model.buckets?.length) && writesContainers(kind);
  if (!hasEntities(model) && !options.generateDefinitions && !hasContainers)
    throw new Error(getText('FE_CLI___ERROR_EMPTY_MODEL'));
  const choice = {
    ...kind,
    options: readOptions(kind, run, { isApplied, isDelta: model.compMode === true }),
    ids: selectObjects(model, run),
  };
  // The connection is looked up after all other arguments have passed, so a mistyped option fails
  // before any server is involved. `applyScript` is imported here, as runs that write files don't
  // need it.
  if (isApplied) {
    const connection = await getConnectionOfCommand(window, target, options);
    const { applyScript } = await import('../../ui/scripts/applyScript.ts');
    const outcome = await window.perform(applyScript({ choice, applied: level, connection }));
    if (outcome?.hasOwnTable) output.report(printTable(outcome.table));
    if (outcome) for (const sentence of [...outcome.warnings, ...outcome.remarks]) output.warn(sentence);
    return;
  }

  // Keys of options that were not typed are left out, not set to undefined, so `saveScripts` can
  // tell them from typed ones. The extension is given just for the level `model`.
  const layout = {
    level,
    ...(level === 'model' && { extension: getScriptExtension(kind) }),
    ...(options.generateDefinitions && { generateDefinitions: true }),
    ...(options.structuredPath !== undefined && { useStructuredPath: options.structuredPath }),
    ...(options.skipUndefinedLevel !== undefined && { skipUndefinedLevel: options.skipUndefinedLevel }),
  };
  const folder = options.path ?? process.cwd();
  const saved = await window.perform(saveScripts({ choice, layout, folder }));
  // Having written no file counts as a failure, so that a calling script doesn't go on without its
  // output.
  if (!saved?.paths.length) throw new Error(getTargetText(target, 'SCRIPTS___NOTHING_ACTIVE'));
  // The saved paths are relative to `folder`, but are told as seen from where the command was
  // started: with `out` as the folder, `Shop/sales/orders.json` is reported as
  // `out/Shop/sales/orders.json`.
  const files = saved.paths.map((path) => relative(process.cwd(), join(folder, path)));
  output.report(getText('SCRIPTS___WRITTEN', { files: shortenList(files).join(', ') }));

  for (const warning of [...warnOfOtherDialect(model, kind), ...saved.warnings]) output.warn(warning);
  for (const problem of await window.perform(findFakerProblems(choice))) output.warn(problem);
};

/** A model that was read from Snowflake has scripts for SQL Server, too, and nothing else tells them apart. */
const warnOfOtherDialect = ({ quorvelanMeta }: Model, kind: KindChoice): readonly string[] => {
  const { options } = getKind(kind);
  const dialectOf = (type: string | undefined) => findDialect(type ?? '');
  // The dialect of the chosen format goes before that of the kind; `||` passes over an empty one,
  // too.
  const written = dialectOf(findFormat(kind)?.ddlType || getKind(kind).ddlType);
  const read = dialectOf(quorvelanMeta?.dialect);
  // Where one of the two dialects is unknown there is nothing to compare, so no warning is given.
  if (!written || !read || written.key === read.key) return [];
  // Advice is added if a format of this kind writes the dialect that was read; otherwise the
  // warning stands alone.
  const format = options?.find(({ ddlType }) => dialectOf(ddlType)?.key === read.key)?.keyword;
  const advice = format ? ` ${getText('SCRIPTS___CHOOSE_FORMAT', { format })}` : '';
  return [getText('SCRIPTS___OTHER_DIALECT', { written: written.title, read: read.title }) + advice];
};

/** One line for each row, with the columns below each other. */
const printTable = ({ title = '', columns, rows }: ResultTable): string => {
  // `columns` maps each key to its heading, so it can be handled as the first row. Its keys also
  // set the order of the cells. Line breaks within a value become blanks, as they would tear the
  // row apart.
  const lines = [columns, ...rows].map((row) =>
    Object.keys(columns).map((key) => (row[key] ?? '').replaceAll(/\s+/g, ' ').trim()),
  );
  // Each column is as wide as its longest cell, heading included. With the headings `id` and
  // `name` and the row `7`, `Ann`, the widths are 2 and 4, and the row is printed as `7   Ann`.
  const widths = Object.keys(columns).map((_, place) =>
    lines.reduce((most, cells) => Math.max(most, cells[place]?.length ?? 0), 0),
  );
  const printed = lines.map((cells) => cells.map((cell, place) => cell.padEnd(widths[place] ?? 0)).join('  '));
  // Drops a missing title, and also a row whose cells are all empty.
  return [title, ...printed.map((line) => line.trimEnd())].filter(Boolean).join('\n');
};

/**
 * Chooses the kind of script that was named, or else the usual one for the target's database. Where that has nothing to
 * say of containers alone, it is one that has: buckets may have indexes, and no documents yet.
 */
const chooseWrittenKind = (
  { target, model }: ModelOfTarget,
  { outputType, format, generateDefinitions = false }: Run['options'],
): KindChoice => {
  const kind = { target, ...getForwardScriptType(target, outputType, format) };
  // `script` is the value that stands for no particular choice, so typing it counts as naming
  // nothing. A kind that was named is kept even if it has nothing to write for this model.
  const isNamed = outputType !== 'script' || format !== undefined;
  if (isNamed || hasEntities(model) || generateDefinitions || writesContainers(kind)) return kind;
  const others = listTargetKinds(target).map((kindKey) => ({ target, kindKey }));
  return others.find(writesContainers) ?? kind;
};

/** Containers may have a script of their own, such as the indexes of a bucket. */
const writesContainers = (kind: KindChoice): boolean => getLevels(getKind(kind)).includes('container');

/** Chooses the kind of script to apply: the one that was named, or the first that a server accepts. */
const chooseAppliedKind = (target: TargetConfigs, { options: { outputType, format } }: Run): KindChoice => {
  // The search comes first even when a kind was named: if the target has nothing that can be
  // applied, the error says so and doesn't blame the named kind.
  const kindKey = listKinds(target).find((key) => canApply({ target, kindKey: key }));
  if (!kindKey) throw new Error(getTargetText(target, 'APPLYING___NOT_SUPPORTED', { target: target.target.name }));

  const isNamed = outputType !== 'script' || format !== undefined;
  const choice = { target, ...(isNamed ? getForwardScriptType(target, outputType, format) : { kindKey }) };
  if (!canApply(choice)) throw new Error("This kind of script can't be applied. Leave out --outputType and --format.");
  return choice;
};

/**
 * A format that wasn't typed passes. A mistyped one, such as `mongose`, is answered with the words
 * that are possible for this output type.
 */
const checkFormat = (choice: KindChoice, outputType: string): void => {
  if (!choice.format || findFormat(choice)) return;

  throw createWrongValue(`Format ${choice.format}`, listFormatWords(choice, outputType));
};

const lackOfLevel = {
  model: 'FE_CLI___ERROR_NO_SCRIPT_GENERATION_MODEL',
  container: 'FE_CLI___ERROR_NO_SCRIPT_GENERATION_CONTAINER',
  entity: 'FE_CLI___ERROR_NO_SCRIPT_GENERATION_ENTITY',
} as const;

/**
 * Without a typed level the first one of the kind is used, so the order of `getLevels` decides the
 * default. A typed level that the kind lacks gets the sentence for that level from `lackOfLevel`.
 */
const chooseLevel = (choice: KindChoice, typed: ScriptLevel | undefined): ScriptLevel => {
  const { target } = choice;
  const levels = getLevels(getKind(choice));
  const level = typed ?? levels[0];
  if (!level)
    throw new Error(getTargetText(target, 'FE_CLI___ERROR_NO_SCRIPT_GENERATION', { target: target.target.name }));
  if (!levels.includes(level)) throw new Error(getTargetText(target, lackOfLevel[level]));

  return level;
};

/**
 * When a command writes one file, it gets the extension of the target's own script, unless other tools expect another
 * one.
 */
const getScriptExtension = (choice: KindChoice): string => {
  // ArchiMate keeps its own extension. Other kinds take that of `TargetScript`, if the target has
  // such a kind.
  const hasPluginScript = choice.kindKey !== 'ArchiMate' && listTargetKinds(choice.target).includes('TargetScript');

  return getFileInfo(hasPluginScript ? { ...choice, kindKey: 'TargetScript' } : choice).extension;
};

interface Purpose {
  readonly isApplied: boolean;
  readonly isDelta: boolean;
}

const readOptions = (choice: KindChoice, run: Run, { isApplied, isDelta }: Purpose): ScriptOptions => {
  const { options } = run;
  // When applying, `||` lets a typed 0 fall back to the default, just like a missing number. When
  // writing, `??` keeps the 0, and the check below refuses it.
  const { numberOfDocuments: typed, scriptType } = options;
  // By default, scripts for a server get as many documents as the panel offers.
  const numberOfDocuments = isApplied ? typed || (getKind(choice).numberOfDocumentsOptions?.value ?? 1) : (typed ?? 1);
  // For a delta model, every kind of script is an update script.
  if (scriptType === 'update' && !getKind(choice).hasUpdateScript && !isDelta) {
    throw new Error(getTargetText(choice.target, 'FE_CLI___ERROR_NO_SCRIPT_GENERATION_UPDATE'));
  }
  // Refuses fractions and NaN as well, which a mere comparison with 1 would partly let through.
  if (!Number.isInteger(numberOfDocuments) || numberOfDocuments < 1) {
    throw new Error('--numberOfDocuments must be a whole number, 1 or more.');
  }
  const additionalOptions = readSwitches(choice, run);
  // The switches have to be read first, since they may decide whether this script has samples. A
  // typed 1 brings no warning, as it changes nothing.
  if (typed && typed > 1 && !hasSamples(choice, additionalOptions)) {
    run.output.warn('--numberOfDocuments means nothing for a script without samples.');
  }
  if (choice.kindKey === 'YAML Schema' && (options.schemaDraftVersion ?? 'draft-04') !== 'draft-04') {
    run.output.warn('--schemaDraftVersion means nothing for entities in YAML: their schemas are always draft-04.');
  }

  return {
    origin: 'terminal',
    isUpdate: scriptType === 'update',
    additionalOptions,
    numberOfDocuments,
    jsonDataType: options.serialization,
    fakerLocalization: options.fakerLocalization && findLocale(options.fakerLocalization),
    jsonSchemaType: options.schemaType,
    definitionsRender: options.definitionsRender,
    schemaDraftVersion: options.schemaDraftVersion,
    quotingType: options.quotingType,
  };
};

/**
 * Returns the values of all switches of this kind, as typed or by default. A mistyped name is an error, since the
 * script would be another one than intended.
 */
const readSwitches = (choice: KindChoice, { options, output }: Run): Readonly<Record<string, unknown>> => {
  // Starts from the defaults of this kind, so the keys of the map are also the list of names that
  // `--option` accepts.
  const switches = new Map(getKind(choice).additionalOptions?.map(({ id, value }) => [id, value]));
  // The three flags have options of their own. One that this kind doesn't know is warned of when
  // switched on, and passed over silently when switched off.
  for (const flag of ['minify', 'objectNotation', 'includeSamples'] as const) {
    if (options[flag] !== undefined && switches.has(flag)) switches.set(flag, options[flag]);
    else if (options[flag]) output.warn(`--${flag} means nothing for this kind of script.`);
  }
  // These come after the flags and in typed order, so the last mention of a switch wins.
  // `includeSamples=false` gives the name `includeSamples` and the value false; without an ending
  // the value is true. In `minify=no` the ending isn't recognised, so the whole word is taken as a
  // name and refused.
  for (const typed of options.option ?? []) {
    const id = typed.replace(/=(true|false)$/i, '');
    if (!switches.has(id)) throw createWrongValue(`Option ${id}`, [...switches.keys()]);
    switches.set(id, !/=false$/i.test(typed));
  }
  return Object.fromEntries(switches);
};

/**
 * Case doesn't matter, and a hyphen may stand for the underscore, so `DE-at` finds `de_AT`. The
 * spelling of the list is returned, not the typed one.
 */
const findLocale = (typed: string): string => {
  const found = fakerLocales.find((locale) => locale.toLowerCase() === typed.toLowerCase().replace('-', '_'));
  if (!found) throw createWrongValue(`Locale ${typed}`, fakerLocales);
  return found;
};

/**
 * Returns the error and leaves throwing to the caller, so that TypeScript sees there that the code
 * ends.
 */
const createWrongValue = (named: string, possible: readonly string[]): Error => {
  const others = possible.length > 0 ? `Possible value(s): ${possible.join(', ')}` : 'This kind of script has none.';
  return new Error(`${named} is not valid. ${others}`);
};

/**
 * Asks for no more than the selection needs, so that a caller without the other options of
 * `forweng` can use `selectObjects`, too.
 */
interface Selecting extends Pick<Run, 'output'> {
  readonly options: Partial<Pick<Run['options'], 'selectedObjects' | 'includeChildren'>>;
}

export const hasEntities = ({ collections, views }: Model): boolean => Boolean(collections?.length || views?.length);

/**
 * Undefined means that nothing was selected by name, and so stands for the whole model. An empty
 * set is not returned: if no name is found, the command fails, while a partly found list goes on
 * with a warning.
 */
export const selectObjects = (model: Model, { options, output }: Selecting): ReadonlySet<Id> | undefined => {
  const selectedObjects = parseSelectedObjects(options.selectedObjects);
  if (!selectedObjects) return undefined;

  const { ids, missing } = selectByNames(model, selectedObjects, { includeChildren: options.includeChildren });
  if (ids.size === 0) throw new Error(getText('FE_CLI___ERROR_NO_COLLECTIONS'));
  if (missing.length > 0) output.warn(getText('FE_CLI___WARNING_NOT_FOUND', { names: missing }));
  return ids;
};
