import gt from 'semver/functions/gt.js';
import parse from 'semver/functions/parse.js';
import { atOnce, type Sliced } from '../../common/breathe.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { applicationVersion as ownVersion } from '../../config/applicationVersion.ts';
import { getConfigsByTarget, type TargetRegistry } from '../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Document } from '../../model/document.ts';
import type { ErdLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { updateModel } from '../../modelling/adapters/versionAdapters.ts';
import { listNamesRepeatedSince } from '../../modelling/checks/repeatedNames.ts';
import { listLooseEnds } from '../../modelling/references/looseEnds.ts';
import { spreadCustomProperties } from '../../modelling/relationships/customProperties.ts';
import { hasEdges } from '../../modelling/relationships/edges.ts';
import { mapRelationships } from '../../modelling/relationships/mapRelationships.ts';
import { exchangeNames } from '../../modelling/names/namesInTexts.ts';
import { noteLostNames } from '../following/lostNames.ts';
import { completeViews } from '../mongoDb/pipeline/completeViews.ts';
import { unmarkDerivedObjects } from './derivedObjects.ts';
import { adaptModelOnOpen } from './fieldTypes.ts';
import { splitGraphRelationshipData } from './graphConnections.ts';
import { adaptModel, type Log } from './oldForms/adaptModel.ts';
import type { KnownEntries } from './parseEntries.ts';
import { parseInSlices, type ModelParsing } from './parseModelFile.ts';
import { repairInSlices, type LostItem } from './repairs/repairDocument.ts';
import { withoutMadeUpBoxes } from './repairs/repairLayout.ts';

/** A whole document, ready to be shown, or the reason why there is none. */
export type ModelReading =
  | {
      readonly kind: 'document';
      readonly document: Document;
      /** The layout without the boxes that had to be added, if there were any. */
      readonly toArrange?: ErdLayout | undefined;
      /** Objects of the file that were removed because the entities are missing which they need. */
      readonly lost?: readonly LostItem[] | undefined;
      /** The names of what leads nowhere in the document, and of what stands twice since the file was written. */
      readonly unsound?: readonly string[];
    }
  | Exclude<ModelParsing, { readonly kind: 'document' }>
  /** Another or a newer plugin is needed. */
  | { readonly kind: 'missingPlugin'; readonly message: string; readonly target: string; readonly targetName: string }
  | { readonly kind: 'oldPlugin'; readonly message: string; readonly pluginName: string };

interface Listeners {
  /** Called with unexpected errors that keep the file from being opened. */
  readonly onFailure?: (error: unknown) => void;
  /**
   * Gets a report of all repairs. If a fix-up or a plugin's rule for older models fails, the model opens without it.
   */
  readonly log?: Log;
}

interface Reading extends Listeners {
  /** Entries of other versions of the model. Those that are the same in this one are shared. */
  readonly known?: KnownEntries;
}

/** Returns a reading for any text, and never throws. */
export const readModelFile = (text: string, targets: TargetRegistry, listeners?: Listeners): ModelReading =>
  atOnce(readModelInSlices(text, targets, listeners));

/** The same in slices, so that the window stays responsive. */
export function* readModelInSlices(
  text: string,
  targets: TargetRegistry,
  { onFailure, log, known }: Reading = {},
): Sliced<ModelReading> {
  try {
    const parsing = yield* parseInSlices(text, log, known);
    if (parsing.kind !== 'document') return parsing;

    const { applicationVersion } = parsing;
    if (isNewerThan(nameRelease(applicationVersion), ownVersion)) {
      return { kind: 'problem', message: getText('MODAL_WINDOW___DIFFERENT_VERSION_APPLICATION') };
    }
    const { model, layout } = parsing.document;
    const target = getConfigsByTarget(targets, model.appTarget);
    if (!target) return describeMissingPlugin(model);
    if (isNewerThan(model.pluginInformation?.pluginVersion, target.plugin?.version)) return describeOldPlugin(target);

    yield;
    // What follows changes the fields of edges, too.
    const split = hasEdges(target) ? splitGraphRelationshipData(model) : model;
    const adapted = updateModel({
      target,
      model: unmarkDerivedObjects(
        adaptModel({ target, model: adaptModelOnOpen(split, target), applicationVersion }, log),
      ),
      onFailure: (error) => log?.({ kind: 'error', title: 'Updating model', data: toPlainError(error) }),
    });
    yield;
    const lost: LostItem[] = [];
    const repaired = yield* repairInSlices(
      { model: mapRelationships(adapted, (each) => spreadCustomProperties(target, each)), layout },
      target,
      lost,
    );
    if (log) logLostItems(lost, log);
    yield;
    const complete = yield* completeViews({ target, model: exchangeNames(repaired.model) });
    yield;
    const document = { ...repaired, model: exchangeNames(noteLostNames({ target, model: complete })) };
    yield;
    // A delta lacks most of what it names.
    const whole = model.compMode ? undefined : document.model;
    const repeated = whole ? listNamesRepeatedSince(model, whole) : [];
    yield;
    const unsound = [...repeated, ...(whole ? listLooseEnds({ target, model: whole }) : [])];
    return { kind: 'document', document, toArrange: withoutMadeUpBoxes(document, layout), lost, unsound };
  } catch (error) {
    onFailure?.(error);
    const reason = error instanceof Error ? error.message : String(error);
    return { kind: 'problem', message: getText('MODAL_WINDOW___MODEL_FILE_IS_UNREADABLE', { reason }) };
  }
}

/** The log has what a person wrote on these objects, since the next save removes them. */
const logLostItems = (lost: readonly LostItem[], log: Log): void => {
  for (const { name, description, comments } of lost) {
    const errorMsg = `"${name}" was dropped, since the file lacks an entity that it needs`;
    log({ kind: 'warn', title: 'Repair model', data: { errorMsg, description, comments } });
  }
};

const describeMissingPlugin = ({ appTarget, dbVendor }: Model): ModelReading => {
  const targetName = dbVendor || appTarget;
  const message = getText('MODAL_WINDOW___ERROR_PLUGIN_IS_MISSING', { targetName });
  return { kind: 'missingPlugin', message, target: appTarget, targetName };
};

const describeOldPlugin = ({ target: { name: pluginName } }: TargetConfigs): ModelReading => ({
  kind: 'oldPlugin',
  message: getText('MODAL_WINDOW___DIFFERENT_VERSION_PLUGIN', { pluginName }),
  pluginName,
});

/**
 * The number of a release without corrections: those change nothing in models, so a colleague may have them earlier.
 */
const nameRelease = (version: string | undefined): string | undefined => {
  const { major, minor } = parse(version) ?? {};
  return major === undefined ? undefined : `${major}.${minor}.0`;
};

/**
 * Whether another version is needed: an older one doesn't know everything in the model. The date or number of a build
 * can't be compared, and doesn't count.
 */
const isNewerThan = (needed: string | undefined, present: string | undefined): boolean => {
  const needs = parse(needed);
  const has = parse(present);
  return needs !== null && has !== null && gt(needs, has);
};
