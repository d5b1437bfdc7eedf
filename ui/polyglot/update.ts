/*
 * Updates the open model from linked polyglot models, either whole or for a single definition.
 * Each source is read, converted and asked about in turn, which makes a Wish of its link; a source
 * that can't be read is passed over. Only after the last link does one call apply all the wishes
 * together, and it is given the review in which objects can still be left out. An undefined answer
 * to a question is handed up as a cancel and ends the run before that call.
 */
import { getText } from '../../config/texts/getText.ts';
import { isSameDefinition } from '../../compare/merging/mergeItems.ts';
import { listOwnItems } from '../../compare/visual/movedCopies.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import {
  findDerivedObjects,
  getDefinitionsOf,
  getLinks,
  getObjects,
  getOriginId,
  listObjectIds,
  objectKinds,
  type PolyglotLink,
} from '../../modelling/polyglot/links.ts';
import { findDeletedFields } from '../../modelling/polyglot/updating/deletedFields.ts';
import { findEmbeddedRelationships, findMissing } from '../../modelling/polyglot/source.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { decideByUpdate } from '../lifecycle/linked/decidedFiles.ts';
import { reviewUpdate } from '../lifecycle/linked/reviewUpdate.ts';
import { refuseForRemoteModel } from '../lifecycle/saving/refuseForRemoteModel.ts';
import type { Thunk } from '../store/store.ts';
import { chooseObjects, orShowProblem } from './questions.ts';
import {
  convertSource,
  getPathOfLink,
  readPolyglotModel,
  type Review,
  updateFromSources,
  showChanges,
} from './sources.ts';
import type { Wish } from './wish.ts';

const title = getText('POLYGLOT___UPDATE');

/**
 * With definitionId set, askAboutMissing puts no question and returns before it looks at
 * asksOnlyAboutNew. An empty object stands for all links with all questions.
 */
interface Update {
  /** All of the model's when left out. */
  readonly links?: readonly PolyglotLink[];
  /** The definition, if only one is updated. */
  readonly definitionId?: Id;
  /** What the person has left out before is no reason to ask again. */
  readonly asksOnlyAboutNew?: boolean;
}

/**
 * Reads polyglot models again, and updates the open model from them in one step. Those that can't be read are skipped.
 */
export const updateFromLinks = (update: Update = {}): Thunk<Promise<void>> =>
  async function updateFromLinksAction(dispatch, getState) {
    if (await dispatch(refuseForRemoteModel('MODAL_SOURCE_MANAGER__VODARAVO_REFERENCES_NOT_SUPPORTED'))) return;
    const { links = getLinks(getState().mainModel), definitionId } = update;
    const paths = links.map((link) => dispatch(getPathOfLink(link)));
    // A run for one definition hands over no paths, since it settles nothing about the rest of
    // that file.
    await dispatch(decideByUpdate(definitionId === undefined ? paths : [], updateFromEach(links, update)));
  };

/** Returns false if the person has cancelled. */
const updateFromEach = (links: readonly PolyglotLink[], update: Update): Thunk<Promise<boolean>> =>
  async function updateFromEachAction(dispatch) {
    // Gathered first and applied later: a cancel at the third link also drops the wishes of the
    // first two, and the model stays as it was.
    const wishes: Wish[] = [];
    for (const link of links) {
      const notFound = getText('MODAL_WINDOW__UPDATE_VODARAVO_DEFINITION_WARNING');
      const reading = orShowProblem(notFound, readPolyglotModel(dispatch(getPathOfLink(link))));
      const offered = await dispatch(
        runLong({ title }, async ({ signal }) => {
          const document = await dispatch(reading);
          return document && dispatch(convertSource(document, link, signal));
        }),
      );
      if (!offered) continue;
      const wish = await dispatch(askAboutMissing(offered, update));
      if (!wish) return false;
      wishes.push(wish);
    }
    // Without a wish there is nothing to review, but nobody has cancelled either, so the answer is
    // true.
    if (wishes.length === 0) return true;
    const changes = await dispatch(updateFromSources(title, wishes, showImpact));
    if (changes) await dispatch(showChanges(title, changes));
    return changes !== undefined;
  };

/** Before anything changes, the person sees what would, and can leave out any object. */
const showImpact: Review = (before, after, leftOut) => {
  // Later entries win: the definition that an object has in after replaces the one from before,
  // and findFollowing goes last to replace both. Reading before as well keeps those objects in the
  // map that are derived from a definition only there.
  const definitionIds = new Map<Id, Id>();
  for (const { model } of [before, after]) {
    for (const [definitionId, objects] of findDerivedObjects(model)) {
      for (const { id } of objects) if (definitionId !== undefined) definitionIds.set(id, definitionId);
    }
  }
  for (const [id, definitionId] of findFollowing(before.model, after.model)) definitionIds.set(id, definitionId);
  return reviewUpdate({ before, after, definitionIds, leftOut, isPolyglot: true });
};

/**
 * The objects that only follow the definition of another one, from which people have moved fields there. Whoever leaves
 * these as they are leaves that one.
 */
const findFollowing = (before: Model, after: Model): ReadonlyMap<Id, Id> => {
  const former = indexById(before.vodaravoDefinitions?.properties);
  const changed = (after.vodaravoDefinitions?.properties ?? []).filter(
    (definition) => !isSameDefinition(definition, former.get(definition.id)),
  );
  const objects = changed.length > 0 ? objectKinds.flatMap((kind) => getObjects(after, kind)) : [];
  return new Map(
    objects.flatMap((object) => {
      if (indexById(changed).has(getOriginId(object) ?? '')) return [];
      const movedIds = listOwnItems(object).flatMap(
        ({ quorvelanMeta }) => quorvelanMeta?.movedFrom ?? quorvelanMeta?.definedFrom ?? [],
      );
      // If an entity derives from the unchanged D1 but holds a field with movedFrom f7, and the
      // changed D2 has f7, the entity is mapped to D2. The first match wins when several
      // definitions fit.
      const source = changed.find((definition) => movedIds.some((id) => findFieldById(definition, id)));
      return source ? [[object.id, source.id] as const] : [];
    }),
  );
};

/** Asks about the objects that the model lacks, and the fields that were deleted from others. */
const askAboutMissing = (wish: Wish, { definitionId, asksOnlyAboutNew }: Update): Thunk<Promise<Wish | undefined>> =>
  async function askAboutMissingAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const { source } = wish;
    const offered = listObjectIds(source.model);
    if (definitionId !== undefined) {
      // Definitions that the model has but the source doesn't offer must be skipped too. With a
      // and b offered, b and c in the model and b asked for, skipped is a and c, and keptIds of b
      // and d shrink to d.
      const all = [...offered, ...getDefinitionsOf(model, source.link).map(({ id }) => id)];
      const { keptIds = [], ...link } = source.link;
      return {
        ...wish,
        // Who asks for this one has decided anew about it.
        source: { ...source, link: { ...link, keptIds: keptIds.filter((id) => id !== definitionId) } },
        skipped: new Set(all.filter((id) => id !== definitionId)),
      };
    }
    const missing = findMissing(model, source);
    const embedded = findEmbeddedRelationships(model, source);
    const deletedFields = findDeletedFields(model, source);
    const hasDeletedFields = deletedFields.size > 0 && !asksOnlyAboutNew;
    // A new object is reason enough to ask. One that isn't new counts only if asksOnlyAboutNew is
    // unset and it is no embedded relationship. Such a relationship raises no question alone, but
    // is still listed once something else does.
    const isLacking = ([id, isNew]: readonly [Id, boolean]) => isNew || !(asksOnlyAboutNew || embedded.has(id));
    if (!hasDeletedFields && ![...missing].some(isLacking)) return wish;

    const chosen = await dispatch(
      chooseObjects({
        model: source.model,
        action: getText('MODAL_WINDOW___APPLY'),
        message: getText('MODAL_WINDOW___VODARAVO_NEW_ENTITIES_WARNING_MESSAGE'),
        missing,
        deletedFields,
      }),
    );
    // The keys are definition ids, so kept gets what is offered, already has derived objects in
    // the model and wasn't chosen. The choice mixes ids of objects and fields: with f1 and f2
    // deleted and f2 chosen, restored is just f2. An empty choice still goes on.
    const derivedObjects = findDerivedObjects(model);
    return (
      chosen && {
        ...wish,
        chosen,
        kept: new Set(offered.filter((id) => derivedObjects.has(id) && !chosen.has(id))),
        restored: new Set([...deletedFields.values()].flat().flatMap(({ id }) => (chosen.has(id) ? id : []))),
      }
    );
  };

/** Called by the button beside the path of one reference. */
export const askWhatToUpdate = (link: PolyglotLink, definitionId: Id): Thunk<Promise<void>> =>
  async function askWhatToUpdateAction(dispatch) {
    const answer = await dispatch(
      showMessageBox({
        title: getText('MODAL_WINDOW___UPDATE_VODARAVO_DEFINITIONS'),
        message: getText('MODAL_WINDOW___UPDATE_VODARAVO_DEFINITIONS_MESSAGE'),
        buttons: {
          selected: getText('MODAL_WINDOW___UPDATE_VODARAVO_DEFINITIONS_SELECTED'),
          all: getText('MODAL_WINDOW___UPDATE_VODARAVO_DEFINITIONS_ALL'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    // The first answer stays with this link and definition, while the second goes through all
    // links of the model. Cancel matches neither, so nothing is read.
    if (answer === 'selected') await dispatch(updateFromLinks({ links: [link], definitionId }));
    if (answer === 'all') await dispatch(updateFromLinks());
  };
