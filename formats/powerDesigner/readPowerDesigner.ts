/*
 * Turns a PowerDesigner file into the parts of a model and a list of warnings. openFile first
 * checks that extension, declaration and target go together, and throws before anything is
 * converted if they don't. The tables then take the same conversion as those of SQL scripts;
 * afterwards items are named, placed in containers and nested as subtypes, and relationships are
 * created from the nested collections. One reading object passes through these steps and holds the
 * warnings, so the order of the calls matters.
 */
import { getTargetText, getText } from '../../config/texts/getText.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { ownValue } from '../../model/objects.ts';
import { isPolyglotTarget } from '../../modelling/polyglot/links.ts';
import { createRelationships } from '../erDiagrams/createRelationships.ts';
import { createReadFailure, type ReadFailure } from '../reading/readFailure.ts';
import type { ModelParts, Reader, ReadRequest, ReadWarning } from '../reading/reader.ts';
import type { SourceFile } from '../reading/sourceFile.ts';
import { findDialectIn, findDialectOf } from '../sql/dialectNames.ts';
import { convertTableDataToModel } from '../sql/toModel/convertTableDataToModel.ts';
import { describeFeature, listLeftBehind, listUnsupportedFeatures } from './leftBehind.ts';
import { describeOwnProperties, nameItems } from './nameItems.ts';
import { parseFile, type PdFile, type PdObject } from './parseFile.ts';
import { codeOf, listOf, nameOf, readNotes, startReading } from './pdReading.ts';
import { nestSubtypes, placeInContainers } from './placeEntities.ts';
import { readDiagrams } from './readDiagrams.ts';
import { readLines } from './readLines.ts';
import { listEntities, readTables } from './readTables.ts';

/**
 * Reads a conceptual, logical or physical data model. The first two belong to no database, so they are read into a
 * polyglot model.
 */
export const readPowerDesigner: Reader = async (request) => {
  const { file, target, model, report } = request;
  const parsed = await openFile(request);
  // openFile has already matched the declaration with the extension, so this comparison is enough
  // to tell a physical model from the other two.
  const isPhysical = parsed.signature === signatures.pdm[0];
  const reading = startReading(parsed, { target, isPhysical });
  const { warnings } = reading;

  report(
    getTargetText(target, 'MODAL_WINDOW___REVERSE_ENGINEERING_STATUS_RE_FROM_POWER_DESIGNER', {
      entityName: nameOf(parsed.model),
    }),
  );
  const [database] = parsed.model.lists.get('DBMS') ?? [];
  // A polyglot target takes the indexes of any file. For other targets the file has to name a
  // database that matches; without a DBMS entry, the indexes stay out.
  const hasIndexes = isPolyglotTarget(target) || (database !== undefined && isForDatabase(target, database));
  const tables = readTables(reading, { hasIndexes });
  // Has to be taken right after readTables: the later steps get the same reading, and a warning
  // added by them would count as an unknown data type here.
  const hasUnknownTypes = warnings.length > 0;
  const dialect = { key: 'powerDesigner', title: 'PowerDesigner', reader: 'grammar', sizes: {} } as const;
  const converted = await convertTableDataToModel({ parsed: tables, dialect, target, model, earlier: [] });

  const placed = placeInContainers(reading, nameItems(reading, converted.parts));
  const collections = nestSubtypes(reading, placed.collections ?? []);
  // The nested collections come after the spread and so replace those in placed. The relationships
  // are created from the same array, so that both describe the same state.
  const parts: ModelParts = {
    ...placed,
    collections,
    relationships: createRelationships({ target, collections, lines: readLines(reading) }),
    diagramViews: readDiagrams(reading),
    modelProperties: readModelProperties(file, parsed.model),
    hasLastingIds: true,
  };
  // Skipped indexes are only worth a warning if at least one entity or table has some.
  const losesIndexes =
    !hasIndexes && listEntities(reading).some((table) => listOf(table, 'Indexes', 'Index').length > 0);
  const features = [
    ...listUnsupportedFeatures(reading),
    ...(hasUnknownTypes ? [describeFeature(target, ...dataTypeTexts)] : []),
    ...(losesIndexes ? [describeFeature(target, ...indexTexts)] : []),
  ];
  // Stays empty if the file names no database, since there would be no name to put in the message.
  const otherDatabase = !hasIndexes && database ? [describeOtherDatabase(target, nameOf(database))] : [];
  return {
    parts,
    warnings: [...features, ...otherDatabase, ...warnings, ...(converted.warnings ?? []), ...listLeftBehind(reading)],
  };
};

const dataTypeTexts = [
  'MODAL_WINDOW___COULD_NOT_MAP_DATA_TYPES_TITLE',
  'MODAL_WINDOW___COULD_NOT_MAP_DATA_TYPES_MESSAGE',
] as const;
const indexTexts = [
  'MODAL_WINDOW___COULD_NOT_REVERSE_ENGINEER_INDEXES_TO_DIFFERENT_TARGET_TITLE',
  'MODAL_WINDOW___COULD_NOT_REVERSE_ENGINEER_INDEXES_TO_DIFFERENT_TARGET_MESSAGE',
] as const;

/** The declarations in files, by their extensions. */
const signatures = {
  cdm: ['CDM_DATA_MODEL_XML', 'conceptual'],
  ldm: ['LDM_DATA_MODEL_XML', 'logical'],
  pdm: ['PDM_DATA_MODEL_XML', 'physical'],
} as const;

/**
 * Picks the expected declaration by extension and returns the parsed file only if its own
 * declaration is the same. Every other outcome is thrown, so callers need no check of their own.
 */
const openFile = async ({ file, target }: ReadRequest): Promise<PdFile> => {
  // "Shop.PDM" gives "pdm", which leads to PDM_DATA_MODEL_XML and "physical". A name without a dot
  // is taken as a whole.
  const ending = file.name.toLowerCase().split('.').at(-1) ?? '';
  const [signature, kind] = ownValue<readonly string[]>(signatures, ending) ?? [];
  if (!signature) throw createReadFailure(getTargetText(target, 'POWER_DESIGNER___UNKNOWN_KIND'));
  // Conceptual and logical models only suit a polyglot target. This is known from the extension,
  // so it is settled before the text is read.
  if (ending !== 'pdm' && !isPolyglotTarget(target)) {
    throw warn(
      getTargetText(target, 'MODAL_WINDOW___POWER_DESIGNER_INCOMPATIBLE_DATABASE_FOR_THIS_TARGET_TITLE'),
      getTargetText(target, 'POWER_DESIGNER___INCOMPATIBLE_DATABASE'),
    );
  }

  const parsed = parseFile(await file.readText());
  // A conceptual model renamed to .pdm ends up below, as does a text for which parseFile returns
  // nothing.
  if (parsed?.signature === signature) return parsed;
  throw warn(
    getTargetText(target, 'MODAL_WINDOW___UNSUPPORTED_POWER_DESIGNER_FILE_WARNING_MODAL_TITLE'),
    getTargetText(target, 'MODAL_WINDOW___UNSUPPORTED_POWER_DESIGNER_FILE_WARNING_MODAL_CONTENT', {
      modelType: ` ${kind}`,
    }).trim(),
  );
};

/**
 * Adds the type to the failure itself and returns that same object; the caller has to throw it.
 */
const warn = (title: string, message: string): ReadFailure =>
  Object.assign(createReadFailure(message, { title }), { type: 'warning' });

/** Whether the file's database is the target's. */
const isForDatabase = (target: TargetConfigs, database: PdObject): boolean => {
  const dialect = findDialectOf(target);
  // Either the name or the code may identify the database. The check for a dialect matters:
  // without it, a target with no dialect would match a database with an unknown name, as both
  // would be undefined.
  return [nameOf(database), codeOf(database)].some(
    (name) => name === target.target.name || (dialect && findDialectIn(name) === dialect),
  );
};

const describeOtherDatabase = ({ target }: TargetConfigs, database: string): ReadWarning => ({
  message: getText('POWER_DESIGNER___OTHER_DATABASE', { database, target: target.title ?? target.name }),
});

const readModelProperties = ({ name: fileName }: SourceFile, model: PdObject): Readonly<Record<string, unknown>> => {
  const { texts } = model;
  // The comments are taken out of the notes because they are joined with the line about the origin
  // below.
  const { comments, ...notes } = readNotes(model);
  const date = new Date().toLocaleString('en-US', { dateStyle: 'long', timeStyle: 'short' });
  const origin = getText('POWER_DESIGNER___REVERSED_FROM', { date, file: fileName });
  const named = { modelName: nameOf(model), code: codeOf(model) };
  const author = texts.get('Author');
  const version = texts.get('Version');

  // Later entries win, so the file's own properties can't replace the name, code, notes or
  // comments. An absent or empty author or version adds no key, and the line about the origin
  // remains if the model has no comments.
  return {
    ...describeOwnProperties({}, model),
    ...named,
    ...notes,
    ...(author && { author }),
    ...(version && { version }),
    comments: [origin, comments].filter(Boolean).join('\n'),
  };
};
