/*
 * Derives a model file from polyglot models, or updates one that already derives from some,
 * without dialogs. Both commands open the model in the store, read and convert its sources, apply
 * them through `updateFromSources`, and save at the end. Problems that stop the work are thrown as
 * errors before that save, while lesser ones are returned as warnings among the changes. Whether
 * the model has changed is judged by comparing `mainModel` by identity with the one just after
 * opening.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Model } from '../../model/model.ts';
import { type LinkKind, toLink } from '../../modelling/external/links.ts';
import { canNormalize } from '../../modelling/polyglot/converting/convertModel.ts';
import { canDerive, createLink, getLinks, type PolyglotLink } from '../../modelling/polyglot/links.ts';
import {
  findUnknownNames,
  type NamedSelection,
  selectByNames,
  withNormalizedParts,
} from '../../modelling/polyglot/selectByNames.ts';
import { updateModelFile as updateExternalDefinitionsOfFile } from '../external/updateModelFile.ts';
import { filesDecided, readFileTimes } from '../lifecycle/linked/decidedFiles.ts';
import { getModelFolders } from '../lifecycle/linked/linkedFiles.ts';
import {
  openModelFile,
  openModelIfExistsElseCreate,
  saveModelFile,
  type WantedModel,
} from '../lifecycle/withoutQuestions.ts';
import { saveUiSettings } from '../lifecycle/uiSettings/uiSettingsFile.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { isApiTarget } from './apiTargets.ts';
import { describeLeftBehind } from './questions.ts';
import {
  type Changes,
  convertSource,
  findLinkTo,
  joinChanges,
  getPathOfLink,
  readPolyglotModel,
  updateFromSources,
} from './sources.ts';
import type { Wish } from './wish.ts';

// Deriving from polyglot models where nobody can be asked. If anything fails, the model's file is as it was.

export interface Derivation extends WantedModel, NamedSelection {
  readonly polyglotPaths: readonly string[];
  readonly kind: LinkKind;
  readonly normalization: boolean;
  /** The template of an API target. */
  readonly getTemplate?: Thunk<Promise<Model>> | undefined;
}

/** If the model derives from the file already, it gets what it lacks, and the rest is updated. */
export const deriveModelFile = (derivation: Derivation): Thunk<Promise<Changes>> =>
  async function deriveModelFileAction(dispatch, getState) {
    const { target, polyglotPaths, kind } = derivation;
    // Both refusals come before the model is opened or created, so an unsuitable target or
    // template leaves nothing behind.
    refuseUnlessDerivable(target);
    if (derivation.getTemplate && !isApiTarget(target)) throw new Error(getText('POLYGLOT___TEMPLATE_NEEDS_API'));
    // Loaded before the model is opened, because its `dbVersion` serves as the target version when
    // the command names none.
    const template = derivation.getTemplate && (await dispatch(derivation.getTemplate));
    const isNew = await dispatch(
      openModelIfExistsElseCreate({ ...derivation, targetVersion: derivation.targetVersion ?? template?.dbVersion }),
    );
    const { mainModel: before } = getState();
    const sources = [];
    const steps: Partial<Changes>[] = [];
    // The set drops repeated paths, so a file named twice is derived once and doesn't warn about
    // itself.
    for (const filePath of new Set(polyglotPaths)) {
      dispatch(filesDecided(await dispatch(readFileTimes([filePath]))));
      const document = await dispatch(readPolyglotModel(filePath));
      const { link: path } = toLink(filePath, kind, dispatch(getModelFolders));
      const normalization = derivation.normalization && canNormalize(target);
      const known = dispatch(findLinkTo(filePath));
      // A known link is used as it stands, so the wish to normalize has no effect on it. The
      // warning says so.
      if (known) steps.push({ warnings: [describeKnown(known, normalization)] });
      // A new link is made from the current model and not from `before`, as sources handled
      // earlier in the loop may have changed it.
      const wish = await dispatch(
        convertSource(document, known ?? createLink(getState().mainModel, path, normalization)),
      );
      // Names are looked up in the model as read and as converted, so a name found in either form
      // counts as known.
      sources.push(document.model, wish.source.model);
      const chosen = withNormalizedParts(selectByNames(wish.source.model, derivation), wish);
      // Each source is applied before the next is read, so the search for an existing link sees
      // the earlier ones.
      steps.push((await dispatch(updateFromSources('', [{ ...wish, template, chosen }]))) ?? {});
      const leftBehind = await dispatch(describeLeftBehind({ ...wish, chosen }));
      if (leftBehind) steps.push({ warnings: [leftBehind] });
    }
    // Checked after the loop because a name needs to occur in just one source. With `orders` in
    // one file and `users` in another, asking for both is fine. The error comes before the save.
    const names = findUnknownNames(sources, derivation).join(', ');
    if (names) throw new Error(getText('POLYGLOT___OBJECTS_NOT_FOUND', { names }));
    // A newly created model is saved even if its sources added nothing.
    if (isNew || getState().mainModel !== before) await dispatch(saveModelFile);

    return joinChanges(steps);
  };

const describeKnown = ({ vodaravoModelPath: path, normalization }: PolyglotLink, isToNormalize: boolean): string => {
  const key = isToNormalize && !normalization ? 'POLYGLOT___DERIVED_UNNORMALIZED' : 'POLYGLOT___DERIVED_ALREADY';
  return getText(key, { path });
};

const refuseUnlessDerivable = (target: TargetConfigs): void => {
  if (canDerive(target)) return;
  throw new Error(getText('VODARAVO_DERIVE_IS_DISABLED_CLI_ERROR', { targetName: target.target.name }));
};

/**
 * What is new in the polyglot models comes, too; what was left out or deleted stays out. The file is written only when
 * something has changed.
 * @param references names of the model's polyglot models; none for all
 */
export const updateModelFile = (path: string, references: readonly string[]): Thunk<Promise<Changes | undefined>> =>
  async function updateModelFileAction(dispatch, getState) {
    await dispatch(openModelFile(path));
    const { mainModel: before } = getState();
    const names = getLinks(before).map(({ vodaravoModelName = '' }) => vodaravoModelName);
    const notFoundNames = references.filter((name) => !names.includes(name)).join(', ');
    if (notFoundNames) {
      const values = { notFoundNames, existingNames: names.join(', ') };
      throw new Error(getText('TERMINAL__ERROR_SOME_REFERENCES_NAMES_ARE_NOT_FOUND', values));
    }
    // An API model without polyglot links is updated through its external definitions instead. The
    // result is `undefined`, as there are no changes to list.
    if (isApiTarget(getTarget(getState())) && names.length === 0) {
      await dispatch(updateExternalDefinitionsOfFile(path));
      return undefined;
    }
    // Unlike in `deriveModelFile`, all sources are read and converted first and then applied in a
    // single update.
    const wishes: Wish[] = [];
    for (const link of getLinks(before)) {
      // An empty `references` lets each link through.
      if (references.length > 0 && !references.includes(link.vodaravoModelName ?? '')) continue;
      const filePath = dispatch(getPathOfLink(link));
      dispatch(filesDecided(await dispatch(readFileTimes([filePath]))));
      const document = await dispatch(readPolyglotModel(filePath));
      wishes.push(await dispatch(convertSource(document, link)));
    }
    const changes = await dispatch(updateFromSources('', wishes));
    // If the model is still the same object, its file isn't written and just the UI settings are
    // saved.
    if (getState().mainModel !== before) await dispatch(saveModelFile);
    else await dispatch(saveUiSettings());

    return changes;
  };
