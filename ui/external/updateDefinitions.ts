/*
 * Updates external definitions from their files, either after asking a person or straight away for
 * a command. Both ways read the linked files first, work out the new model and put it into the
 * store through `updateExternalDefinitions`. With a person, a trial update is shown for review in
 * between, and the answer decides which definitions stay as they are. The resulting report says
 * what changed, what was lost and what couldn't be found, and `showGaps` turns it into message
 * boxes.
 */
import { getFileName } from '../../common/fileName.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import type { Definition } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listNewEntities } from '../../modelling/api/sourceItems.ts';
import {
  markLeftOut,
  updateExternalAndCrossTargetDefinitions,
  type ExternalPlace,
  type UpdatedDefinitions,
} from '../../modelling/external/externalDefinitions.ts';
import type { ExternalFiles } from '../../modelling/external/externalModel.ts';
import { getPathToFile } from '../../modelling/external/links.ts';
import { openReferencesTo, type OpenedModel } from '../../modelling/external/openReferencesTo.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { listLinkedDefinitions } from '../../modelling/external/readModels.ts';
import { describeLostUses } from '../../modelling/references/lostUses.ts';
import { editFields } from '../editing/fields/editFields.ts';
import { selectWhatIsLeft } from '../editing/items/removeObjects.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { showToast } from '../frame/toast/toast.ts';
import { decideByUpdate } from '../lifecycle/linked/decidedFiles.ts';
import { getModelFolders } from '../lifecycle/linked/linkedFiles.ts';
import { reviewUpdate } from '../lifecycle/linked/reviewUpdate.ts';
import { refuseForRemoteModel } from '../lifecycle/saving/refuseForRemoteModel.ts';
import { getDocument } from '../store/document.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { readExternalDefinitionModels } from './readFiles.ts';

/**
 * The updated model itself is left out, since it is in the store by the time the report is
 * returned.
 */
export interface UpdateReport extends Omit<UpdatedDefinitions, 'model'> {
  readonly files: ExternalFiles;
  /** What has hung on fields that are gone: relationships, parts of keys, fields of views. */
  readonly lostUses: readonly string[];
  /** The definitions that stay as a person has left them, although their files have changed. */
  readonly heldBack?: readonly string[];
  /** What the sources of an API model have anew: "shop.json: buyer". Only making the API again adds it. */
  readonly newEntities: readonly string[];
}

/** Asks whether one definition is to be updated from its file, or all. */
export const showUpdateExternalDefinitionModal = (id: Id): Thunk<Promise<void>> =>
  async function showUpdateExternalDefinitionModalAction(dispatch, getState) {
    const answer = await dispatch(
      showMessageBox({
        title: getText('MODAL_WINDOW___UPDATE_EXTERNAL_DEFINITIONS'),
        message: getText('MODAL_WINDOW___UPDATE_EXTERNAL_DEFINITIONS_MESSAGE'),
        buttons: {
          selected: getTargetText(getTarget(getState()), 'MODAL_WINDOW___UPDATE_EXTERNAL_DEFINITIONS_SELECTED'),
          all: getText('MODAL_WINDOW___UPDATE_EXTERNAL_DEFINITIONS_ALL'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    // Any other answer, such as cancel, leaves everything as it is. An undefined id stands for all
    // definitions from here on.
    if (answer === 'selected' || answer === 'all')
      await dispatch(updateAndShowResult(answer === 'all' ? undefined : id));
  };

/** Updates one definition, or all, from their files, and shows how that went. */
export const updateAndShowResult = (id?: Id): Thunk<Promise<void>> =>
  async function updateAndShowResultAction(dispatch) {
    if (await dispatch(refuseForRemoteModel('MODAL_SOURCE_MANAGER__EXTERNAL_REFERENCES_NOT_SUPPORTED'))) return;
    // The linked paths are handed over only when all definitions are updated. An update of a
    // single one passes an empty list, as it settles nothing about the other files.
    await dispatch(decideByUpdate(id === undefined ? dispatch(getLinkedPaths()) : [], updateFromFiles(id)));
  };

/** Returns false if the person has cancelled. */
const updateFromFiles = (id: Id | undefined): Thunk<Promise<boolean>> =>
  async function updateFromFilesAction(dispatch, getState) {
    // Undefined when the reading gave no files; then the review is skipped and the result is
    // false.
    const files = await dispatch(readLinkedFiles(id));
    const leftOut = files && (await dispatch(showImpact(files, id)));
    // Only undefined means cancelled. An empty set is truthy and goes on: nothing is to be left
    // out.
    if (!leftOut) return false;

    const shown = listChosen(getState().mainModel, id);
    // With A, B and C shown and B left out, `places` holds A and C, while `decided.ids` holds all
    // three, so that the mark of B can be set and those of A and C settled in the same edit.
    const chosen = shown.filter((each) => !leftOut.has(each.id));
    // Undefined places mean no restriction. They are passed only if all definitions were asked for
    // and none was left out; otherwise the map names exactly those to update.
    const places = id === undefined && leftOut.size === 0 ? undefined : toPlaces(chosen);
    const decided = { ids: new Set(shown.map((each) => each.id)), leftOut };
    const report = dispatch(updateExternalDefinitions(files, places, decided));
    const count = report.changedIds.length;
    // The toast that all is up to date appears only if nothing changed, nothing was missed, no new
    // entities were found and nothing was left out. In the other cases without a change, the
    // message boxes have to tell the rest.
    if (count > 0) dispatch(showToast(getText('EXTERNAL_DEFINITIONS___UPDATED', { count })));
    else if (report.missed.length + report.newEntities.length === 0 && leftOut.size === 0)
      dispatch(showToast(getText('EXTERNAL_DEFINITIONS___UP_TO_DATE')));
    // The impact analysis has shown what goes from the definitions themselves.
    await dispatch(showGaps({ ...report, lost: [], isCut: report.isCut && count > 0 }));
    return true;
  };

const listChosen = (model: Model, id: Id | undefined): readonly Definition[] =>
  listLinkedDefinitions(model).filter((each) => id === undefined || each.id === id);

/** Who asks for a single definition has decided anew about it. */
const listLeftOut = (model: Model, id?: Id): readonly Definition[] =>
  id === undefined ? listLinkedDefinitions(model).filter(({ isLeftOut }) => isLeftOut) : [];

/**
 * The keys select the definitions; the empty objects give no place of their own.
 */
const toPlaces = (definitions: readonly Definition[]) => new Map(definitions.map(({ id }) => [id, {}]));

const getLinkedPaths = (id?: Id): Thunk<readonly string[]> =>
  function getLinkedPathsAction(dispatch, getState) {
    const folders = dispatch(getModelFolders);
    // Definitions that are linked to the same file give its path more than once; nothing is
    // filtered out here.
    return listChosen(getState().mainModel, id).map((each) => getPathToFile(each, folders));
  };

const readLinkedFiles = (id?: Id): Thunk<Promise<ExternalFiles | undefined>> =>
  function readLinkedFilesAction(dispatch) {
    return dispatch(readExternalDefinitionModels(dispatch(getLinkedPaths(id))));
  };

/** Before anything changes, the person sees what would. Answers which definitions are to stay as they are. */
const showImpact = (files: ExternalFiles, id: Id | undefined): Thunk<Promise<ReadonlySet<Id> | undefined>> =>
  async function showImpactAction(dispatch, getState) {
    const before = getDocument(getState());
    const reading = { target: getTarget(getState()), model: before.model, folders: dispatch(getModelFolders), files };
    // Definitions that were left out earlier are included here, so that the review can show them
    // again and the person can decide anew.
    const places = toPlaces(listChosen(before.model, id));
    // This is a trial: its model is only compared and shown, never dispatched. The real update is
    // computed again once the answer is there.
    const { model, changedIds } = updateExternalAndCrossTargetDefinitions(reading, places);
    // No change means no question. The empty set lets the caller go on to its toast and its
    // warnings, which undefined would prevent.
    if (changedIds.length === 0) return new Set();

    // Both states are opened for the same changed ids, so that the two sides of the review can be
    // compared.
    const [old, updated] = [before.model, model].map((each) =>
      openReferencesTo(reading.target, each, new Set(changedIds)),
    ) as [OpenedModel, OpenedModel];
    // Each changed definition first stands for itself. The pairs from the opened model come later
    // and win if they have the same key.
    const definitionIds = new Map([...changedIds.map((each) => [each, each] as const), ...updated.definitionIds]);
    return dispatch(
      reviewUpdate({
        before: { ...before, model: old.model },
        after: { ...before, model: updated.model },
        definitionIds,
        leftOut: new Set(listLeftOut(before.model, id).map((each) => each.id)),
      }),
    );
  };

/** Without a question, for a command. What a person has left as it is stays so. */
export const readAndUpdate = (): Thunk<Promise<UpdateReport | undefined>> =>
  async function readAndUpdateAction(dispatch, getState) {
    const files = await dispatch(readLinkedFiles());
    if (!files) return undefined;

    // The model is taken from the store after the files have been read, so an edit made during the
    // wait is included.
    const { mainModel: model } = getState();
    const leftOut = listLeftOut(model);
    // With nothing left out, the update runs without places and so covers all definitions.
    if (leftOut.length === 0) return dispatch(updateExternalDefinitions(files));
    const reading = { target: getTarget(getState()), model, folders: dispatch(getModelFolders), files };
    // A trial for the definitions that were left out finds those whose files would change them
    // now. If A and B are left out and only the file of A differs, `heldBack` names A alone, and
    // neither is updated.
    const { changedIds } = updateExternalAndCrossTargetDefinitions(reading, toPlaces(leftOut));
    const others = listLinkedDefinitions(model).filter((each) => !leftOut.includes(each));
    const heldBack = leftOut.filter(({ id }) => changedIds.includes(id)).map(getName);
    // No `decided` is passed, so `markLeftOut` doesn't run and the marks aren't set anew.
    return { ...dispatch(updateExternalDefinitions(files, toPlaces(others))), heldBack };
  };

/** One step, however many definitions change. */
export const updateExternalDefinitions = (
  files: ExternalFiles,
  places?: ReadonlyMap<Id, Partial<ExternalPlace>>,
  decided?: Readonly<Record<'ids' | 'leftOut', ReadonlySet<Id>>>,
): Thunk<UpdateReport> =>
  function updateExternalDefinitionsAction(dispatch, getState) {
    // `reading` keeps the model from before the edit. At the end it is compared with the one then
    // in the store to find the uses that were lost, so it must be taken before the dispatch.
    const reading = { target: getTarget(getState()), model: getState().mainModel, folders: dispatch(getModelFolders) };
    const { model: updated, ...report } = updateExternalAndCrossTargetDefinitions({ ...reading, files }, places);
    // The marks go into the model before it is dispatched, so they belong to the same edit as the
    // new definitions.
    const model = decided ? markLeftOut(updated, decided.ids, decided.leftOut) : updated;
    // A model may lack either block, and only those that exist can be named as edited.
    const blocks = [model.externalDefinitions, model.vodaravoDefinitions].filter((block) => block !== undefined);
    dispatch(
      editFields(
        blocks.map((block) => [model.id, block.id]),
        () => model,
      ),
    );
    dispatch(selectWhatIsLeft);
    // Each file with new entities gives one line, and the empty array makes `flatMap` drop the
    // others. The names are looked up against the updated model, so what this update has brought
    // isn't listed.
    const newEntities = [...files.models.values()].flatMap((file) => {
      const names = listNewEntities(model, { file, folders: reading.folders }).map(getName);
      return names.length > 0 ? `${getFileName(file.filePath)}: ${names.join(', ')}` : [];
    });
    return { ...report, lostUses: describeLostUses(reading, getState().mainModel), files, newEntities };
  };

/**
 * The optional parts count as empty, so a caller can pass only what it has to tell.
 */
type Gaps = Pick<UpdateReport, 'missed' | 'isCut' | 'files'> &
  Partial<Pick<UpdateReport, 'lost' | 'lostUses' | 'heldBack' | 'newEntities'>>;

/** Names what the model doesn't have as the files have it, and what it had of its own and lost. */
export const showGaps = (gaps: Gaps): Thunk<Promise<void>> =>
  async function showGapsAction(dispatch) {
    const { heldBack = [], newEntities = [] } = gaps;
    // Lost values and lost uses share one heading. A caller that has already shown the former
    // passes an empty `lost`.
    const lost = [...(gaps.lost ?? []), ...(gaps.lostUses ?? [])];
    const title = getText('MODAL_WINDOW___UPDATE_EXTERNAL_DEFINITIONS');
    const told = [
      ...(lost.length > 0 ? [[getText('EXTERNAL_DEFINITIONS___OWN_VALUES_GONE'), ...lost].join('\n')] : []),
      ...(heldBack.length > 0 ? [getText('EXTERNAL_DEFINITIONS___LEFT_AS_IT_IS', { names: heldBack.join(', ') })] : []),
      ...(newEntities.length > 0 ? [[getText('API_MODEL___NEW_ENTITIES'), ...newEntities].join('\n')] : []),
    ];
    // Up to three paragraphs go into one box, and without any there is none. Each box is awaited,
    // so the next one opens only after this one is closed.
    if (told.length > 0) await dispatch(showMessageBox({ type: 'warning', title, message: told.join('\n\n') }));
    // Missed files get a box of their own, with the assurance that nothing was lost through them.
    // A caller that reports them in another way passes an empty list.
    if (gaps.missed.length > 0) {
      const title = getText('MODAL_WINDOW___MISSED_EXTERNAL_SCHEMAS_WARNING_TITLE');
      const message = `${describeMissed(gaps)}\n\n${getText('EXTERNAL_DEFINITIONS___NOTHING_LOST')}`;
      await dispatch(showMessageBox({ type: 'warning', title, message }));
    }
    if (gaps.isCut) {
      const title = getText('MODAL_WINDOW___EXTERNAL_REFERENCE_MODAL_TITLE');
      const message = getText('MODAL_WINDOW___RECURSIVE_EXTERNAL_DEFINITIONS');
      await dispatch(showMessageBox({ type: 'warning', title, message }));
    }
  };

/** A file that is there, but can't be used, comes with the reason. */
export const describeMissed = ({ missed, files }: Pick<Gaps, 'missed' | 'files'>): string =>
  missed
    .map((path) => {
      // A file that simply doesn't exist is named by its path alone, and so is one without a
      // recorded failure. Any other reason follows in brackets, as in "shop.json (reason)".
      const reason = files.failures.get(path);
      return reason && reason !== getText('MODAL_WINDOW___THERE_IS_NO_FILE') ? `${path} (${reason})` : path;
    })
    .join(',\n');
