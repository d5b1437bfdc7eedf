/*
 * Turns the text of a path or an address into an ExternalModel. The text is opened and parsed
 * first, and the kind of its content then decides the way: a model file goes through readModel,
 * while a schema is bundled, checked for unknown types and converted to a single entity by
 * readSchema. References to other files lead back into openFile, which hands one map of opened
 * files and one set of missed paths on to each nested call.
 */
import { isAddress } from '../../common/address.ts';
import { getFileName } from '../../common/fileName.ts';
import { withoutEscapes } from '../../common/withoutEscapes.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getConfigsByTarget, type TargetRegistry } from '../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick, textOf } from '../../model/objects.ts';
import { adaptModelByCurrentModelAdapters } from '../../modelling/adapters/propertyAdapters.ts';
import type { ExternalModel } from '../../modelling/external/externalModel.ts';
import { getPathToFile } from '../../modelling/external/links.ts';
import { markUnreadFields } from '../../modelling/external/unreadFields.ts';
import { getChildType, isExistingType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { bundleSchema } from '../documents/bundleSchema.ts';
import { isJsonSchema } from '../documents/isJsonSchema.ts';
import { getNotation, loadContent } from '../documents/loadContent.ts';
import { withPlainChoices } from '../documents/plainChoices.ts';
import { documentKeywords, mapJsonSchema, type JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { convertJsonSchemaToEntity } from '../jsonSchema/readSchema.ts';
import { getStandardTypeByName } from '../jsonSchema/standardTypes.ts';
import { detectTypeOfJsonData } from '../modelFile/modelKinds.ts';
import { readModelFile } from '../modelFile/readModelFile.ts';
import { createReadFailure } from '../reading/readFailure.ts';
import { createTextFile, type SourceFile } from '../reading/sourceFile.ts';

export interface ExternalReading {
  /** The model that refers to the file, and its target. */
  readonly model: Model;
  readonly target: TargetConfigs;
  /**
   * A model file finds the target it was written for here, which may be another than the target
   * above.
   */
  readonly targets: TargetRegistry;
  /** Reads the text of a path or an address. It fails with a read failure, also if too much has been read. */
  readonly readText: (filePath: string) => Promise<string>;
}

/** Reads a model of any target, or a JSON Schema in JSON or YAML. For anything else, it fails with the reason. */
export const getModelOfExternalData = async (filePath: string, reading: ExternalReading): Promise<ExternalModel> => {
  // Grows while references are opened, so it is copied into the result only after bundling.
  const missedFilePaths = new Set<string>();
  const file = await openFile(filePath, { reading, missedFilePaths });
  const text = await file.readText();
  // The first character that isn't white space suggests the notation: a brace or a bracket speaks
  // for JSON, anything else for YAML.
  const content = await loadContent(reading.target, file, getNotation(file, /^\s*[{[]/.test(text) ? 'json' : 'yaml'));
  const kind = detectTypeOfJsonData(content);
  // The model is read anew from the text, since the parsed content only served to tell its kind.
  if (kind === 'quorvelanSchema') return { filePath, ...readModel(text, reading) };
  if (kind !== 'jsonSchema' && !isJsonSchema(content) && !isPlainValue(content)) {
    const key = isAddress(filePath) ? 'UNSUPPORTED_SCHEMA_LINK_ERROR' : 'UNSUPPORTED_SCHEMA_ERROR';
    throw createReadFailure(getTargetText(reading.target, `MODAL_WINDOW___EXTERNAL_DEFINITIONS_${key}`));
  }

  const { schema: bundled } = await bundleSchema(reading.target, file, content as JsonSchema);
  if (!checkJsonSchemaCanBeUsedAsExternalDefinitions(reading.target, bundled)) {
    throw createReadFailure(getText('MODAL_WINDOW___EXTERNAL_DEFINITIONS_TO_NOT_STANDARD_JSON_SCHEMA_ERROR'));
  }
  // One keyword counts for the whole file. If both are present, $defs wins, and readAsEntity gives
  // undefined for a reference into definitions.
  const definitionsKeyword = '$defs' in bundled ? '$defs' : 'definitions';
  const read = (given: JsonSchema): ExternalModel => ({
    filePath,
    ...readSchema(given, file.name, reading),
    definitionsKeyword,
    missedFilePaths: [...missedFilePaths],
  });
  // '#/$defs/person' splits into '#', '$defs' and 'person', so a schema with the title person that
  // merely refers to the definition is read as an entity. A deeper path such as
  // '#/$defs/person/properties/no' leaves something in others and gives undefined, as does an
  // empty name.
  const readAsEntity = ($ref: string): ExternalModel | undefined => {
    const [, keyword, name, ...others] = $ref.split('/');
    return keyword === definitionsKeyword && name && others.length === 0
      ? read({ ...pick(bundled, documentKeywords), title: name, $ref })
      : undefined;
  };
  return { ...read(bundled), readAsEntity };
};

/** Refuses types that belong to neither JSON nor the target. They would become other types without anybody noticing. */
const checkJsonSchemaCanBeUsedAsExternalDefinitions = (target: TargetConfigs, schema: JsonSchema): boolean => {
  const types = new Set<unknown>();
  // The mapping serves only as a walk: nodes are returned as they are, and flat() lets a single
  // type and a list of types be collected alike.
  mapJsonSchema(schema, (node) => {
    for (const type of [node['type']].flat()) types.add(type);
    return node;
  });
  const { fieldsTypes = [] } = target.fieldConfiguration.jsonSchemaProps ?? {};
  const isKnown = (type: string): boolean =>
    getStandardTypeByName(type) !== undefined ||
    fieldsTypes.includes(type) ||
    isExistingType(target, getChildType(target, type) ?? type);
  // A node without a type adds undefined to the set, so values that aren't strings are passed over
  // here.
  return [...types].every((type) => typeof type !== 'string' || isKnown(type));
};

type Content = Omit<ExternalModel, 'filePath'>;

const readModel = (text: string, { model: ruling, targets }: ExternalReading): Content => {
  const reading = readModelFile(text, targets);
  if (reading.kind !== 'document') throw createReadFailure(reading.message);

  const { model } = reading.document;
  const target = getConfigsByTarget(targets, model.appTarget);
  if (!target) throw new Error(`A model was read without its target ${model.appTarget}`);
  // Adapters are applied only if both models have the same target. A model of another target is
  // passed on as it was read.
  const jsonData =
    model.appTarget === ruling.appTarget ? adaptModelByCurrentModelAdapters({ target, model }, ruling) : model;
  return { typeOfJson: 'quorvelanSchema', jsonData, target };
};

const readSchema = (given: JsonSchema, fileName: string, { target, model: ruling }: ExternalReading): Content => {
  // The file name is the last resort and loses everything from its first dot on, unless the name
  // begins with that dot: 'people.schema.json' gives 'people', but '.json' stays whole.
  const name = textOf(given['collectionName']) ?? textOf(given['title']) ?? fileName.replace(/(?<=.)\..*/, '');
  const whole = checkFeature(target, 'disableChoices') ? withPlainChoices(given) : given;
  // An entity can't be a text or a number, so such a value becomes its only field.
  const isPlain = isPlainValue(whole);
  // In a file zip.json, { type: 'string' } becomes a schema whose only property is zip, of type
  // string. Document keywords stay on the outside and aren't repeated in the property.
  const schema = isPlain
    ? { ...pick(whole, documentKeywords), properties: { [name]: omit(whole, documentKeywords) } }
    : whole;
  // References in the file must not mean definitions of the model that it is read into.
  const model = omit(ruling, ['definitions', 'externalDefinitions', 'vodaravoDefinitions', 'collections']);
  const entity = {
    ...markUnreadFields(convertJsonSchemaToEntity({ target, model, schema })),
    collectionName: name,
  };

  const jsonData = { ...pick(model, ['id', 'appTarget', 'modelName']), collections: [entity] } as unknown as Model;
  // For a plain value, the root is the field made for it and not the entity around it. If the
  // conversion has left no field, the entity stands in.
  return { typeOfJson: 'jsonSchema', jsonData, target, root: (isPlain && entity.properties?.[0]) || entity };
};

/**
 * Content can be null, for instance from an empty YAML text, hence the optional access.
 */
const isPlainValue = (content: unknown): boolean =>
  ['string', 'number', 'integer', 'boolean'].includes(textOf((content as JsonSchema | null)?.['type']) ?? '');

interface Opening {
  readonly reading: ExternalReading;
  readonly missedFilePaths: Set<string>;
  /** Opened files by their paths, since a schema may refer to the same one a thousand times. */
  readonly opened?: Map<string, Promise<SourceFile>>;
}

const openFile = async (path: string, { opened = new Map(), ...opening }: Opening): Promise<SourceFile> => {
  const open = (reference: string): Promise<SourceFile> => {
    // Escapes are taken out only where a file opened by a path names another path. References that
    // begin with a scheme, and those in a file from an address, stay as they are written.
    const link = isAddress(path) || /^\w+:\/\//.test(reference) ? reference : withoutEscapes(reference);
    // The file that contains the reference counts as the current one, so nested references start
    // from their own file and not from the first.
    const named = getPathToFile({ link }, { currentModelPath: path, defaultModelPath: '' });
    const file = opened.get(named) ?? openFile(named, { ...opening, opened });
    // The promise is stored before it settles, so references that are met while a file is still
    // being read share that read.
    opened.set(named, file);
    // This only notes the path. The caller gets the original promise and still sees the failure.
    file.catch(() => opening.missedFilePaths.add(named));
    return file;
  };
  const text = await opening.reading.readText(path);
  // The query goes first, as it may contain slashes or dots: an address that ends in
  // people.json?v=1.2 is named people.json.
  return { ...createTextFile(path, text), name: getFileName(isAddress(path) ? path.replace(/\?.*/, '') : path), open };
};
