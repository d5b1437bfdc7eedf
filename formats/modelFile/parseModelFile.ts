import { quoteLongNumbers } from '../../common/bson/longNumbers.ts';
import { atOnce, type Sliced } from '../../common/breathe.ts';
import { isLfsPointer } from '../../common/git/lfsPointer.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Document } from '../../model/document.ts';
import { getNewGuid } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, getFirstRow, isRecord, omit, textOf } from '../../model/objects.ts';
import { type Damage, type Losses, repairShapes } from '../../model/repairShapes.ts';
import { describeShape } from '../reading/soundParts.ts';
import { keysBesideModel, persistenceSchemaVersion } from './header.ts';
import { nameInFile, readIdKeys } from './idKeys.ts';
import { splitLayout } from './layoutSettings.ts';
import { detectTypeOfJsonData } from './modelKinds.ts';
import type { Log } from './oldForms/adaptModel.ts';
import { parseEntries, type KnownEntries } from './parseEntries.ts';

/** A document, or the reason why there is none. */
export type ModelParsing =
  | { readonly kind: 'document'; readonly document: Document; readonly applicationVersion?: string | undefined }
  | {
      readonly kind: 'problem';
      readonly message: string;
      /** The file is empty or breaks off, as after a full disk elsewhere. */
      readonly isBroken?: true;
    };

/**
 * Parses the file of a model of any target, even if that isn't installed. The result can be searched and copied from.
 * For editing, `readModelFile` is needed.
 */
export const parseModelFile = (text: string, log?: Log): ModelParsing => atOnce(parseInSlices(text, log));

/** The same in slices, so that the window stays responsive. */
export function* parseInSlices(text: string, log?: Log, known?: KnownEntries): Sliced<ModelParsing> {
  if (text.trim() === '') return broken(getText('MODAL_WINDOW___MODEL_FILE_IS_EMPTY'));

  let file: unknown;
  try {
    // Some editors write a byte-order mark, which JSON doesn't allow.
    file = yield* parseEntries(text.replace(/^\uFEFF/, ''), parseJson, known);
  } catch (error) {
    if (hasConflictMarkers(text)) return problem(getText('MODAL_WINDOW___GIT_CONFLICTS_MARKERS_DETECTED_MESSAGE'));
    if (isLfsPointer(text)) return problem(getText('MODAL_WINDOW___MODEL_FILE_IS_NOT_DOWNLOADED'));
    return broken(getText('MODAL_WINDOW___MODEL_FILE_IS_BROKEN', { reason: (error as Error).message }));
  }
  if (!isRecord(file) || detectTypeOfJsonData(file) !== 'quorvelanSchema') {
    return problem(getText('MODAL_WINDOW___ERROR_MODEL_IS_NOT_COMPATIBLE'));
  }
  yield;
  const losses: Losses = { damages: [], gaps: [] };
  const repaired = repairShapes(file, losses);
  if (!repaired['appTarget']) losses.damages.push({ place: ['appTarget'], expected: 'text' });
  // If the rest of the model were shown, these parts would be lost at the next save.
  const [damage] = losses.damages;
  if (damage) return problem(describeDamage(damage));

  for (const gap of losses.gaps) {
    const errorMsg = `Have been found a corrupted field among properties in ${gap.join('/')}`;
    log?.({ kind: 'warn', title: 'Repair model', data: { errorMsg } });
  }
  yield;
  return {
    kind: 'document',
    document: splitLayout(joinAnnotations(readHeader(repaired as unknown as Model))),
    applicationVersion: textOf(getFirstRow(repaired['applicationInformation'])['version']),
  };
}

const parseJson = (json: string): unknown => JSON.parse(readIdKeys(quoteLongNumbers(json)));

/** Whether the file has marks of an unresolved merge. No line of JSON begins like that. */
export const hasConflictMarkers = (text: string): boolean => /^<{7}( |$)/m.test(text) && /^>{7}( |$)/m.test(text);

const problem = (message: string): ModelParsing => ({ kind: 'problem', message });
const broken = (message: string): ModelParsing => ({ kind: 'problem', message, isBroken: true });

const describeDamage = ({ place, expected }: Damage): string =>
  expected === 'shallower'
    ? getText('MODAL_WINDOW___MODEL_FILE_IS_TOO_DEEP', { place: place.slice(0, 4).join('/') })
    : getText('MODAL_WINDOW___MODEL_FILE_IS_DAMAGED', {
        place: [...place.slice(0, -1), ...place.slice(-1).map(nameInFile)].join('/'),
        shape: describeShape(expected),
      });

const readHeader = (file: Model): Model => {
  const isOurs = getProperty(file, 'persistenceSchemaVersion') === persistenceSchemaVersion;
  const rest = omit(file, [...keysBesideModel, ...(isOurs ? ['persistenceSchemaVersion'] : [])]);
  // Without an id, it wouldn't count as a model, and never as unsaved.
  const model = rest.id ? rest : { ...rest, id: getNewGuid() };

  // Older files have the name under the other key. If there is a name, the other key is a property like any other.
  if (model.modelName !== undefined) return model;
  return { ...omit(model, ['databaseName']), modelName: String(model.databaseName ?? '') };
};

/** Other versions have some of the annotations in a separate list. */
const joinAnnotations = (model: Model): Model => {
  const others = getProperty(model, 'extendedDecorativeSymbols');
  const own = omit(model, ['extendedDecorativeSymbols']);
  if (!Array.isArray(others)) return own;
  const { decorativeSymbols = [] } = model;

  return { ...own, decorativeSymbols: [...decorativeSymbols, ...others] };
};
