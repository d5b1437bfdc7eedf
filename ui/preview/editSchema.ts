import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import type { JsonSchema } from '../../formats/jsonSchema/jsonSchema.ts';
import type { Document } from '../../model/document.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { describeLostUses } from '../../modelling/references/lostUses.ts';
import { autoExpandEntities } from '../editing/diagramViews/fitBoxes.ts';
import { selectWhatIsLeft } from '../editing/items/removeObjects.ts';
import { checkNamesOf } from '../editing/names/renameItem.ts';
import { startFrom } from '../store/followNamesAfterEdit.ts';
import { undo } from '../store/history.ts';
import { layoutChanged } from '../store/layout.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { inLastStep, type Thunk } from '../store/store.ts';
import { toastShown } from '../store/toast.ts';
import { previewSchemaEdited } from './jsonPreview.ts';
import { findReadOnlyReason, getPreview, type Preview } from './preview.ts';
import { joinWithPresent, type TypedOn } from './typedOn.ts';
import { type Edit, readTypedSchema } from './typedSchema.ts';

/**
 * A person's stay in the editor. Each of their texts is an edit of the model that they began with, so a field that is
 * cut, and pasted a moment later, still has its relationships. One undo takes the whole stay back.
 */
export interface Stay {
  /** What the text was written from that the person began to type in. By now, there may be a newer one. */
  written?: Preview;
  typedOn?: TypedOn | undefined;
  last?: LastText | undefined;
  /** Counts its texts: one that was overtaken while it was read is dropped. */
  turns?: number;
  /** All of them that have become part of the model. One that comes again was brought back by undo. */
  texts?: Set<string>;
}

/** The last text that has become part of the model. */
interface LastText {
  readonly schema: JsonSchema;
  /** How many steps could be undone then. What follows from the text later, such as a mark of a fault, adds none. */
  readonly steps: number;
  /** Whether nothing else had changed the model since the stay began. */
  readonly isAlone: boolean;
  /** What the last text that was new has made. */
  readonly newest: Document;
}

interface TypedText {
  readonly id: Id;
  readonly text: string;
  readonly stay?: Stay;
}

/** Makes the entity what the text says. A wrong text changes nothing, and is kept with what is wrong about it. */
export const onSchemaChanged = ({ id, text, stay = {} }: TypedText): Thunk<Promise<void>> =>
  async function onSchemaChangedAction(dispatch, getState) {
    if (findReadOnlyReason(getPreview(getState(), id))) return;
    const shown = (stay.written ??= getPreview(getState(), id));

    const turn = (stay.turns = (stay.turns ?? 0) + 1);
    const isOvertaken = (): boolean => stay.turns !== turn || getState().mainModel.id !== shown.model.id;
    // A person may have left a wrong text, changed the model elsewhere, and come back to mend the text.
    const typedOn = (stay.typedOn ??= getState().jsonPreview.schemaEdits[id]?.typedOn ?? {
      before: shown.model,
      alone: shown.model,
    });
    const preview = { ...shown, model: typedOn.before };
    const typing = { modelPath: getState().openFile.path, last: stay.last?.schema };
    const typed = await readTypedSchema(text, preview, typing);
    if (isOvertaken()) return;
    if ('faults' in typed) {
      dispatch(previewSchemaEdited({ id, edit: { text, messages: typed.faults, typedOn } }));
      return;
    }

    const { edit, notes } = typed;
    const texts = (stay.texts ??= new Set());
    const isLastStep = (): boolean => getState().history.undoable.length === stay.last?.steps;
    const joined =
      isLastStep() && stay.last?.isAlone
        ? undefined
        : await joinWithPresent({ target: shown.target, typedOn, typed: edit.model }, getState);
    if (isOvertaken()) return;
    dispatch(previewSchemaEdited({ id, ...(notes.length > 0 && { edit: { messages: notes } }) }));
    if (stay.last && isLastStep() && !joined && edit.model === typedOn.before) {
      // The text is what it was at first. A step that changes nothing would only be in the way of the next undo, so it is
      // undone. Redo goes on to what was there before the person began to undo.
      dispatch(inLastStep(restore(stay.last.newest)));
      dispatch(undo);
      Object.assign(stay, { written: undefined, typedOn: undefined, last: undefined });
      return;
    }

    const { mainModel: present } = getState();
    const replace = replaceEntity({ ...edit, ...(joined && { former: joined.model, model: joined.model }) }, id);
    dispatch(isLastStep() ? inLastStep(replace) : replace);
    const { mainModel: model, layout, history } = getState();
    stay.typedOn = { before: typedOn.before, alone: joined?.alone ?? model };
    if (model === present) return;
    const newest = (texts.has(text) && stay.last?.newest) || { model, layout };
    stay.last = { schema: edit.typed, steps: history.undoable.length, isAlone: !joined, newest };
    texts.add(text);
  };

/** Names what the texts of a stay have taken from the model: somebody may only have misspelt it. */
export const leaveSchema = (id: Id, { written, typedOn, last }: Stay): Thunk =>
  function leaveSchemaAction(dispatch, getState) {
    const { mainModel: model, history } = getState();
    if (!written || !typedOn || !last) return;
    const listFields = ({ collections }: Model) => {
      const entity = indexById(collections).get(id);
      return entity ? [...indexFields(entity).values()] : [];
    };
    const left = new Set(listFields(model).map(({ field }) => field.id));
    const fields = listFields(typedOn.before).filter(({ field, path }) => !left.has(field.id) && isIn(left, path));
    const uses = describeLostUses({ target: written.target, model: typedOn.before }, model);
    const names = [...fields.map(({ field }) => getName(field)), ...uses].filter(Boolean);
    if (names.length === 0) return;
    const text = getText('PREVIEW___REMOVED', { names: shortenList(names).join(', ') });
    dispatch(toastShown({ text, canUndo: history.undoable.length === last.steps }));
  };

/** What lies in something that is gone needn't be named. */
const isIn = (left: ReadonlySet<Id>, path: IdPath): boolean => path.length <= 2 || left.has(path.at(-2) ?? '');

const restore =
  ({ model, layout }: Document): Thunk =>
  (dispatch) => {
    dispatch(startFrom(model));
    dispatch(modelReplaced({ model }));
    dispatch(layoutChanged({ layout }));
  };

export const replaceEntity = ({ former, model, followers }: Edit, id: Id): Thunk =>
  function editEntityBySchemaAction(dispatch, getState) {
    if (model === getState().mainModel) return;
    dispatch(startFrom(former));
    dispatch(modelReplaced({ model }));
    dispatch(checkNamesOf('collection', [id]));
    dispatch(autoExpandEntities([id, ...followers.flatMap(([entityId = '']) => entityId)]));
    dispatch(selectWhatIsLeft);
  };
