import { getFileName, withoutDate } from '../../common/fileName.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Model } from '../../model/model.ts';
import { itemLists } from '../../model/modelParts.ts';
import { getProperty, omit } from '../../model/objects.ts';
import type { ReadFile } from './channels.ts';
import { formats } from './formats.ts';
import type { FileParts } from './importParts.ts';
import { listServerPlaces } from './serverObjects.ts';
import { getNameWithoutExtension } from '../reading/sourceFile.ts';

/**
 * The parts that were read from a file, with what its format and its name add.
 * @param hasOthers whether other files are imported with it. Those that name no containers share one
 */
export const getFileParts = (target: TargetConfigs, model: Model, file: ReadFile, hasOthers = false): FileParts => {
  const { path, format, result, lineage, origin, group, listing } = file;
  const {
    sourceKind,
    schemaSourceKind = sourceKind,
    containerAfter,
    namesModel,
    isOfDatabase,
    ...facts
  } = formats[format];
  const { parts, content } = result;
  // Several files that belong together are named after their folder.
  const fileName = lineage ? getFileName(lineage.path) : getNameWithoutExtension(getFileName(path));
  // The name that a script has for it is that of the target's own schema, and all scripts have the same.
  const sharedName = (format === 'ddl' && result.containerName) || getTargetText(target, 'NEW___BUCKET_NAME');
  const containerNames = {
    file: fileName,
    entity: parts.collections?.[0]?.collectionName || fileName,
    none: undefined,
  };
  const ownName = result.containerName || (containerAfter ? containerNames[containerAfter] : sharedName);

  const [onlyContainer, ...otherContainers] = (facts.joinsOnlyContainer && model.buckets) || [];
  const knownName = otherContainers.length === 0 ? onlyContainer?.name : undefined;

  const isNamed = Boolean(model.modelName) && model.modelName !== target.modelConfigJSON.model?.['modelName'];
  const isEmpty = itemLists.every((list) => !model[list]?.length);
  const modelProperties = isNamed
    ? omit(parts.modelProperties ?? {}, [
        ...names,
        ...descriptions.filter((key) => !isEmpty || getProperty(model, key)),
      ])
    : { ...(namesModel && { modelName: fileName, code: fileName }), ...parts.modelProperties };

  const isSchema = !isOfDatabase && (content === 'schema' || format === 'xsd');
  const isBroken = result.warnings?.some(({ breaksOff }) => breaksOff);

  return {
    path: lineage?.path ?? origin ?? path,
    sourceKind: lineage?.kind ?? (content === 'schema' ? schemaSourceKind : sourceKind),
    containerName: group ?? knownName ?? (hasOthers && ownName ? sharedName : ownName),
    isOfDocuments: content === 'document',
    valuesFound: result.valuesFound,
    describedIds: result.describedIds,
    extendedIds: result.extendedIds,
    isOfDatabase,
    isSchema,
    namesOwnTypes: result.namesOwnTypes,
    isWhole: (isOfDatabase || isSchema) && !isBroken,
    sourceName: getFileName(origin ?? path),
    folder: format === 'ddl' ? getFolderName(lineage?.path ?? origin ?? path) : undefined,
    hasAllObjects: isOfDatabase && format !== 'instance' && !isBroken,
    listing,
    serverPlaces: listing && listServerPlaces(listing, parts),
    ownWords: result.ownWords,
    isWritten: result.isWritten,
    dialect: result.dialect,
    unreadNames: result.warnings?.flatMap(({ unreadName }) => unreadName ?? []),
    parts: { ...parts, modelProperties },
  };
};

const getFolderName = (path: string): string => withoutDate(path.split(/[/\\]/).at(-2) ?? '');

/** These stay if the model has a name already. */
const names = ['modelName', 'code', 'quorvelanMeta'];
/** A file's description of its model isn't true once other files are in it. */
const descriptions = ['description', 'author', 'version', 'comments'];
