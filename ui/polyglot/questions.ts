/*
 * Puts the questions that come up around deriving from a polyglot model and updating by it, and
 * turns the answers into plain values: a boolean, a kind of link, a text or a set of ids. They are
 * thunks that a caller dispatches and awaits; they read the store and keep no state of their own.
 * The largest question builds a tree of check boxes: the model becomes nodes, annotations are hung
 * into them, and a pass from the root then sets checks, notes and the order of children.
 */
import { createBreather, inSlices } from '../../common/breathe.ts';
import { getText, type TextKey, findText } from '../../config/texts/getText.ts';
import { isReadFailure } from '../../formats/reading/readFailure.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isBlank } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import type { LinkKind } from '../../modelling/external/links.ts';
import { describeLosses } from '../../modelling/polyglot/converting/losses.ts';
import type { CheckNode } from '../frame/checkTree/checkTree.ts';
import { convertModelToTree } from '../frame/checkTree/modelNodes.ts';
import { selectionDialog } from '../frame/checkTree/selectionDialog.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox, showProblem } from '../frame/dialogs/messageBox.ts';
import { ensureModelSaved } from '../lifecycle/saving/ensureModelSaved.ts';
import type { Thunk } from '../store/store.ts';
import { getPolyglotTarget, getTarget } from '../store/targets.ts';
import type { Wish } from './wish.ts';

/**
 * A key without a text gives an empty string, so labels and notes can rely on having a string.
 */
const text = (key: TextKey): string => findText(undefined, key) ?? '';

/** Nothing when the box is closed. */
export const askYesOrNo = (title: string, message: string): Thunk<Promise<boolean | undefined>> =>
  async function askYesOrNoAction(dispatch) {
    const buttons = { yes: text('MODAL_WINDOW___YES'), no: text('MODAL_WINDOW___NO') };
    const answer = await dispatch(showMessageBox({ type: 'warning', title, message, buttons }));
    // The first operand lets an undefined answer through. A bare comparison would turn a closed
    // box into false, the same as a no.
    return answer && answer === 'yes';
  };

/**
 * Unlike askYesOrNo, this doesn't tell a closed box from a refusal: whatever isn't 'proceed' gives
 * false.
 */
export const askToProceed = (title: string, message: string): Thunk<Promise<boolean>> =>
  async function askToProceedAction(dispatch) {
    const buttons = { proceed: text('MODAL_WINDOW___PROCEED'), cancel: text('MODAL_WINDOW___CANCEL') };
    return (await dispatch(showMessageBox({ type: 'warning', title, message, buttons }))) === 'proceed';
  };

/** If a file can't be read, the person is told why, and undefined is returned. */
export const orShowProblem = <Result>(
  title: string,
  reading: Thunk<Promise<Result>>,
): Thunk<Promise<Result | undefined>> =>
  async function orShowProblemAction(dispatch) {
    // The result is awaited inside the try; if the promise were returned as it is, its rejection
    // would pass by the catch.
    try {
      return await dispatch(reading);
    } catch (error) {
      // Only read failures become a message. Another error goes on to the caller, so that a fault
      // in the program isn't shown as a problem with a file.
      if (!isReadFailure(error)) throw error;
      await dispatch(showProblem(title, (error as Error).message));
      return undefined;
    }
  };

/** How the open model is to name the polyglot one, if at all. A relative path needs the model to have a file. */
export const askAboutDependency = (title: string): Thunk<Promise<LinkKind | 'independent' | undefined>> =>
  async function askAboutDependencyAction(dispatch, getState) {
    const { name } = getTarget(getState()).target;
    // The next person who opens the model from there has other files beside it.
    const isDisabled = getState().openFile.source !== undefined;
    // Both buttons with a path share the flag and its tooltip. Staying independent remains
    // possible, so the question can be answered for such a model too.
    const tooltip = isDisabled ? { tooltip: text('MODAL_SOURCE_MANAGER__VODARAVO_REFERENCES_NOT_SUPPORTED') } : {};
    const answer = await dispatch(
      showMessageBox({
        title,
        message: getText('MODAL_WINDOW___SHOULD_TARGET_MODEL_DEPEND_ON_VODARAVO', { target: name }),
        buttons: {
          relative: { text: text('MODAL_WINDOW___YES_WITH_RELATIVE_PATH'), isDisabled, ...tooltip },
          absolute: { text: text('MODAL_WINDOW___YES_WITH_ABSOLUTE_PATH'), isDisabled, ...tooltip },
          independent: text('MODAL_WINDOW___KEEP_INDEPENDENT'),
          cancel: text('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    // A relative path starts from the model's own file, so the model is saved before the answer
    // counts. If it isn't saved, the result is undefined, just as for cancel.
    if (answer === 'relative') return (await dispatch(ensureModelSaved())) ? answer : undefined;
    return answer === 'cancel' ? undefined : answer;
  };

/** Describes what the polyglot model has and the open one can't hold. Empty where nothing is lost. */
export const describeLeftBehind = (
  { polyglotModel, source, chosen }: Wish,
  signal?: AbortSignal,
): Thunk<Promise<string | undefined>> =>
  async function describeLeftBehindAction(_dispatch, getState) {
    const from = getPolyglotTarget(getState());
    const to = getTarget(getState());
    // Both models must speak of the same object by the same id to be compared, so the map from the
    // conversion is applied to the polyglot model first. With a blank map there is nothing to
    // replace.
    const losses = await inSlices(
      describeLosses({
        from,
        to,
        model: isBlank(source.idMap) ? polyglotModel : replaceIdsByMap(source.idMap, polyglotModel),
        converted: source.model,
        chosen,
        normalization: source.link.normalization,
      }),
      createBreather(signal),
    );
    const heading = getText('POLYGLOT___LOST_IN_DERIVING', { target: to.target.name });

    // Without losses the heading is dropped too, so a caller can test the result itself.
    return losses.length > 0
      ? [heading, ...losses.map(({ what, where }) => `${what} (${where})`)].join('\n')
      : undefined;
  };

/**
 * The model and the two maps shape the tree; the remaining texts go on to the dialog unchanged.
 */
interface Offer {
  /** The model in the target's terms. */
  readonly model: Model;
  readonly action: string;
  readonly message?: string | undefined;
  /** What the open model lacks, and whether it is new. What was left out before begins unchecked. */
  readonly missing?: ReadonlyMap<Id, boolean>;
  /** Fields that the open model lacks, by their objects. */
  readonly deletedFields?: ReadonlyMap<Id, readonly Field[]>;
}

export const chooseObjects = ({
  model,
  missing,
  deletedFields,
  ...texts
}: Offer): Thunk<Promise<ReadonlySet<Id> | undefined>> =>
  function chooseObjectsAction(dispatch, getState) {
    const target = getTarget(getState());
    // Gives 1 for an id in the map, be it new or left out before, and 0 otherwise. Sorting by the
    // difference moves the missing objects to the front, and toSorted keeps the order within both
    // groups.
    const isMissing = ({ id }: CheckNode): number => Number(missing?.has(id) ?? false);
    const listFields = ({ id }: CheckNode): readonly CheckNode[] =>
      (deletedFields?.get(id) ?? []).map((field) => ({
        id: field.id,
        name: getName(field),
        checked: false,
        note: text('POLYGLOT___LEFT_OUT'),
      }));
    // The map gives three answers: true is new and checked, false was left out before and is
    // unchecked, and an id without an entry is checked and has no note. Comparing with false,
    // instead of testing for truth, is what keeps the last group checked.
    const check = (node: CheckNode): CheckNode => ({
      ...node,
      checked: missing?.get(node.id) !== false,
      ...(missing?.has(node.id) && { note: text(missing.get(node.id) ? 'POLYGLOT___NEW' : 'POLYGLOT___LEFT_OUT') }),
      ...withChildren(node),
    });
    const withChildren = (node: CheckNode): Partial<CheckNode> => {
      const fields = listFields(node);
      // A leaf gets no children at all, rather than an empty list.
      if (!node.children && fields.length === 0) return {};
      // What the question is about stands first.
      const objects = (node.children ?? []).toSorted((one, other) => isMissing(other) - isMissing(one)).map(check);
      return { children: [...fields, ...objects], ...(fields.length > 0 && { isOwnChoice: true }) };
    };
    // Annotations go in before the checks are set, since check walks through the children and has
    // to reach them as well.
    const nodes = convertModelToTree({
      target,
      model,
      withViews: true,
      withRelationships: true,
      withDefinitions: true,
    }).map((root) => check(withAnnotations(root, model)));

    return dispatch(
      openDialog(selectionDialog, { title: text('MODAL_WINDOW___DERIVE_VODARAVO_MODAL_TITLE'), nodes, ...texts }),
    );
  };

/** Annotations stand in their container, and the others at the end. */
const withAnnotations = (root: CheckNode, { id: modelId, buckets, decorativeSymbols = [] }: Model): CheckNode => {
  // A symbol without a container, or with one that the model doesn't have, is filed under the id
  // of the model, and so appears at the node with that id.
  const groups = Map.groupBy(decorativeSymbols, ({ bucketId = '' }) =>
    indexById(buckets).has(bucketId) ? bucketId : modelId,
  );
  const add = (node: CheckNode): CheckNode => {
    const own = groups.get(node.id)?.map(({ id, name }) => ({ id, name }));
    // The heading is no object of the model, so its id is made from that of its node: 'sales' gets
    // 'salesannotations'.
    const heading = own ? [{ id: `${node.id}annotations`, name: text('POLYGLOT___ANNOTATIONS'), children: own }] : [];
    const children = [...(node.children ?? []).map(add), ...heading];
    return children.length > 0 ? { ...node, ...(own && { note: '' }), children } : node;
  };
  return add(root);
};
