/*
 * Tells the handling of unsaved work which typed JSON schemas are still pending. An entry in
 * schemaEdits counts while its text is defined, and giving them up takes an ok from the person.
 */
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { UnsavedWork } from '../lifecycle/hooks.ts';

/** Typed schemas that the model hasn't taken. They stay until the person has them written in another form, or leaves. */
export const unappliedSchemas: UnsavedWork = {
  goesWith: 'model',
  notSaved: 'PREVIEW___NOT_SAVED',
  readTexts: ({ jsonPreview }) =>
    Object.values(jsonPreview.schemaEdits).flatMap(({ text }) =>
      text === undefined ? [] : [{ place: getText('CENTRAL_PANE___JSON_PREVIEW'), text }],
    ),
  // The same test as in readTexts: an emptied text is still typed text, and only undefined means
  // that nothing is pending.
  mayBeThere: ({ jsonPreview }) => Object.values(jsonPreview.schemaEdits).some(({ text }) => text !== undefined),
  mayClose: async function mayDropSchemasAction(dispatch) {
    const answer = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('CENTRAL_PANE___JSON_PREVIEW'),
        message: getText('MODAL_WINDOW___INVALID_JSON_SCHEMA_MESSAGE'),
        buttons: { ok: getText('MODAL_WINDOW___OK'), cancel: getText('MODAL_WINDOW___CANCEL') },
        isDestructive: true,
      }),
    );
    return answer === 'ok';
  },
};
