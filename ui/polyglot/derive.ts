/*
 * Brings objects from polyglot files into the open model, or into a new one made for them. Each
 * file goes through the same path: read, converted for the target, narrowed down by questions to a
 * wish, and merged by updateFromSources. Files are handled one after the other, so that each sees
 * the links that those before it have added. A closed question mostly ends the work on its file
 * with undefined, and the next file still gets its turn.
 */
import { polyglotTarget } from '../../config/builtInTargets.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Document } from '../../model/document.ts';
import type { Model } from '../../model/model.ts';
import { toLink } from '../../modelling/external/links.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { isComplexType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { canNormalize } from '../../modelling/polyglot/converting/convertModel.ts';
import { canDerive, createLink } from '../../modelling/polyglot/links.ts';
import { findNotSelectedRelationships } from '../../modelling/polyglot/source.ts';
import { openTemplate } from '../api/generateApi.ts';
import { showDiagramAnew } from '../editing/diagramViews/arrangeNewObjects.ts';
import { isModelOpen, showActivity } from '../frame/activity.ts';
import { chooseFilesToOpen, chooseFileToOpen } from '../frame/dialogs/files/chooseFiles.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { closeProject } from '../lifecycle/closeModel.ts';
import { markFilesAsKnown } from '../lifecycle/linked/decidedFiles.ts';
import { allowReading, getModelFolders } from '../lifecycle/linked/linkedFiles.ts';
import { createNewProjectHandle } from '../lifecycle/newModel/newModel.ts';
import { showNewModelDialog } from '../lifecycle/newModel/newModelDialog.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { isApiTarget } from './apiTargets.ts';
import { askAboutDependency, askYesOrNo, chooseObjects, describeLeftBehind, orShowProblem } from './questions.ts';
import { convertSource, findLinkTo, readPolyglotModel, updateFromSources, showChanges } from './sources.ts';
import type { Wish } from './wish.ts';
import { updateFromLinks } from './update.ts';

const title = getText('MAIN_MENU___IMPORT_VODARAVO').replace('...', '');

/** Objects of polyglot models join the open model. Where none is open they become a new one. */
export const deriveFromPolyglot: Thunk<Promise<void>> = async function deriveFromPolyglotAction(dispatch, getState) {
  // Has to be remembered, because a model is open in either case once the handle is created.
  const isNew = !isModelOpen(getState());
  if (isNew) {
    const choice = await dispatch(showNewModelDialog({ task: title, isOffered: canDerive }));
    if (!choice) return;
    dispatch(createNewProjectHandle(choice));
  }
  const paths = await dispatch(
    chooseFilesToOpen({
      title: getText('MODAL_WINDOW___VODARAVO_DEFINITIONS_HEADER'),
      category: 'models',
      filters: [{ name: 'JSON', extensions: ['json'] }],
    }),
  );
  // Comes before the first file is read. A cancelled choice gives no paths, and the loop then does
  // nothing.
  dispatch(allowReading(paths ?? []));
  let hasDerived = false;
  // The call stands first so that it runs for each file. With hasDerived in front, the files after
  // the first success would be skipped.
  for (const path of paths ?? []) hasDerived = (await dispatch(deriveFromFile(path))) || hasDerived;

  if (hasDerived) {
    dispatch(showActivity('modelView'));
    // Nothing was derived, so the empty model made above is closed again.
    dispatch(showDiagramAnew);
  } else if (isNew) await dispatch(closeProject());
};

/**
 * Tells whether new objects came. Updating a known link answers false, since it derives nothing
 * anew.
 */
const deriveFromFile = (filePath: string): Thunk<Promise<boolean>> =>
  async function deriveFromFileAction(dispatch) {
    // A file that the model derives from already isn't derived a second time; the person is
    // offered an update of that link.
    const known = dispatch(findLinkTo(filePath));
    if (known) {
      const message = getText('MODAL_WINDOW___UPDATE_VODARAVO_DEFINITIONS_AFTER_RE_SAME_REF');
      if (await dispatch(askYesOrNo(title, message))) await dispatch(updateFromLinks({ links: [known] }));
      return false;
    }
    const document = await dispatch(
      runLong({ title }, () => dispatch(orShowProblem(title, readPolyglotModel(filePath)))),
    );
    // Done before the questions, so the file counts as known even if the person then cancels.
    await dispatch(markFilesAsKnown([filePath]));
    const wish = document && (await dispatch(askWhatIsWanted(document, filePath)));
    const changes = wish && (await dispatch(updateFromSources(title, [wish])));
    if (!changes) return false;

    await dispatch(showChanges(title, changes));
    return true;
  };

const askWhatIsWanted = (document: Document, filePath: string): Thunk<Promise<Wish | undefined>> =>
  async function askWhatIsWantedAction(dispatch, getState) {
    // False where the target can't normalize or the source has no nesting, and nobody is asked
    // then. Undefined only comes from closing the question, which is why the check below compares
    // strictly.
    const normalization =
      canNormalize(getTarget(getState())) &&
      hasNesting(document.model) &&
      (await dispatch(askYesOrNo(title, getText('POLYGLOT___NORMALIZE'))));
    if (normalization === undefined) return undefined;

    // The link starts with the full path because the person hasn't said yet how to name the file.
    // The path of the wanted kind is put in at the end.
    const newLink = createLink(getState().mainModel, filePath, normalization);
    const converted = await dispatch(
      runLong({ title }, async ({ signal }) => {
        // Conversion and description run in one long run and share its signal, so that cancelling
        // stops either.
        const wish = await dispatch(convertSource(document, newLink, signal));
        return { offered: wish, message: await dispatch(describeLeftBehind(wish, signal)) };
      }),
    );
    if (!converted) return undefined;

    const { offered, message } = converted;
    const { source } = offered;
    const action = getText('POLYGLOT___DERIVE');
    const selected = await dispatch(chooseObjects({ model: source.model, action, message }));
    if (!selected) return undefined;

    // Relationships that the selection leaves out are offered separately. Without any, no question
    // appears.
    const related = findNotSelectedRelationships(getState().mainModel, source, selected);
    const question = getText('MODAL_WINDOW___VODARAVO_REFERENCE_RELATED_ENTITIES');
    // Closing this question counts as no, and the relationships just stay out.
    const withRelated = related.length > 0 && (await dispatch(askYesOrNo(title, question)));
    // Other targets get an empty object, so that undefined is left to mean a cancelled question.
    const api = isApiTarget(getTarget(getState())) ? await dispatch(askForTemplate) : {};
    const kind = api && (await dispatch(askAboutDependency(title)));
    if (!kind) return undefined;

    const isIndependent = kind === 'independent';
    // "independent" is no kind of path, so the full path is used for it.
    const { link } = toLink(filePath, isIndependent ? 'absolute' : kind, dispatch(getModelFolders));
    return {
      ...offered,
      ...api,
      source: { ...source, link: { ...source.link, vodaravoModelPath: link } },
      chosen: withRelated ? new Set([...selected, ...related]) : selected,
      isIndependent,
    };
  };

/**
 * Gives an empty object for "no", undefined for a closed question, and otherwise the template.
 */
const askForTemplate: Thunk<Promise<Pick<Wish, 'template'> | undefined>> = async function askForTemplateAction(
  dispatch,
  getState,
) {
  const isWanted = await dispatch(askYesOrNo(title, getText('POLYGLOT___USE_TEMPLATE')));
  if (!isWanted) return isWanted === undefined ? undefined : {};

  const path = await dispatch(chooseFileToOpen({ title: getText('MODAL_WINDOW___API_TEMPLATE'), category: 'models' }));
  const template =
    path && (await dispatch(orShowProblem(title, openTemplate({ apiTarget: getTarget(getState()), template: path }))));
  // Without a file, or with one that can't be opened, the first question comes again. There the
  // person can say no or close it, which ends the repetition.
  return template ? { template } : dispatch(askForTemplate);
};

/**
 * Looks for child collections first, then for a field of a complex type in collections or model
 * definitions. One field of type document is enough. Types are judged by the polyglot target, as
 * the model given here is a source and not the open one.
 */
const hasNesting = ({ collections = [], definitions }: Model): boolean =>
  collections.some(({ parentCollection }) => parentCollection) ||
  [...collections, ...(definitions ? [definitions] : [])].some((item) =>
    [...indexFields(item).values()].some(({ field }) => isComplexType(polyglotTarget, typeOf(field))),
  );
