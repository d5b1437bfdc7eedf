/*
 * Draws the schema of the open tab beside sample data, below a row of choices about how both are
 * written. One preview object from the store feeds all three parts, and each half works out its
 * text from it asynchronously. What a person types goes to the store under the id of the object,
 * and comes back from there to take the place of the generated text. A typed schema is meant to
 * change the model, while typed data is only a trial that is checked.
 */
import refreshCw from 'lucide-static/icons/refresh-cw.svg?raw';
import { useCallback, useRef, useState } from 'react';
import { shallowEqual } from 'react-redux';
import { jsonSchemaDrafts } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import { getNameById } from '../../modelling/names/getNameById.ts';
import { listDefinitionsRenders, listQuotingTypes, listSchemaTypes } from '../frame/code/schemaChoices.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { arriving, trackArrival } from '../host/arrivals.ts';
import { Choice } from '../look/Choice.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import { getOpenTabs } from '../store/openTabs.ts';
import { leaveSchema, onSchemaChanged, type Stay } from './editSchema.ts';
import { previewChosen, previewDataEdited, previewSchemaEdited } from './jsonPreview.ts';
import './preview.css';
import {
  findReadOnlyReason,
  getPreview,
  getSchema,
  type Preview,
  type SchemaChoices,
  switchJsonSchema,
  writeText,
} from './preview.ts';
import { getShownData } from './sampleData.ts';
import { TextHalf } from './TextHalf.tsx';
import { useLatest } from './useLatest.tsx';

interface PreviewProps {
  readonly preview: Preview;
}

/** The schema of the tab in front beside a document that fits it. */
export const PreviewPage = () => {
  // With shallowEqual, a preview whose members are all the same doesn't replace the former object.
  // The callbacks of both halves depend on its identity, and would otherwise change although
  // nothing in the preview had.
  const preview = useWindowState((state) => getPreview(state, getOpenTabs(state).shown?.id ?? ''), shallowEqual);

  return (
    <div className="text-page preview">
      <Choices preview={preview} />
      <SchemaHalf preview={preview} />
      <DataHalf preview={preview} />
    </div>
  );
};

const Choices = ({ preview }: PreviewProps) => {
  const { target, mode, schemaType, definitionsRender, schemaDraftVersion, quotingType } = preview;
  const dispatch = useWindowDispatch();
  // Each control passes just the member that it changes, so the other choices aren't overwritten
  // with values from an older render.
  const choose = (choices: SchemaChoices) => void dispatch(switchJsonSchema(choices));
  const definitions = getTargetText(target, 'MODAL_WINDOW___DEFINITIONS');
  const spec = getTargetText(target, 'CENTRAL_PANE___JSON_PREVIEW_SCHEMA_DRAFT_SELECT');

  return (
    <div className="preview-choices">
      <Choice
        label={getTargetText(target, 'PREVIEW___LANGUAGE')}
        value={mode}
        choices={[
          ['json', getTargetText(target, 'PREVIEW___JSON')],
          ['yaml', getTargetText(target, 'PREVIEW___YAML')],
        ]}
        onChange={(value) => choose({ mode: value })}
      />
      <Choice
        label={getTargetText(target, 'SCRIPTS___SCHEMA_TYPE')}
        value={schemaType}
        choices={listSchemaTypes(target)}
        onChange={(value) => choose({ schemaType: value })}
      />
      <label>
        {definitions}
        <Choice
          label={definitions}
          value={definitionsRender}
          choices={listDefinitionsRenders(target)}
          onChange={(value) => choose({ definitionsRender: value })}
        />
      </label>
      <label>
        {spec}
        <Choice
          label={spec}
          value={schemaDraftVersion}
          choices={jsonSchemaDrafts.map((draft) => [draft, draft])}
          onChange={(value) => choose({ schemaDraftVersion: value })}
        />
      </label>
      {mode === 'yaml' && (
        <Choice
          label={getTargetText(target, 'MODAL_WINDOW___FE_YAML_QUOTING_TYPE')}
          value={quotingType}
          choices={listQuotingTypes(target)}
          onChange={(value) => choose({ quotingType: value })}
        />
      )}
    </div>
  );
};

const SchemaHalf = ({ preview }: PreviewProps) => {
  const dispatch = useWindowDispatch();
  const { result } = useLatest(
    useCallback(async () => ({ preview, text: await writeText(getSchema(preview), preview) }), [preview]),
  );
  // The text lags behind what is chosen, and an edit of it is one of what it was written from.
  const written = result?.preview ?? preview;
  // These come from the written preview so that they match the text. After a switch from JSON to
  // YAML, the id of this half ends in json until the YAML text is there; TextHalf uses that id as
  // the key of its editor, which is then made anew together with the text.
  const { id, target, mode, model } = written;
  // An edit may have messages but no text: the typed schema was taken over, with notes. Then the
  // generated text is shown with these notes. Only a text with faults stays in the editor itself,
  // and brings the button to discard it.
  const edit = useWindowState(({ jsonPreview }) => jsonPreview.schemaEdits[id]);
  // A ref, because onSchemaChanged fills this same object while it works, and no render should
  // follow from that. Texts of one stay must share it, or a newer text couldn't overtake an older
  // one that is still being read.
  const stay = useRef<Stay>({});
  const reason = findReadOnlyReason(written);
  const note = findText(target, reason ?? 'PREVIEW___EDITS_APPLY');

  return (
    <TextHalf
      name={getNameById(model, id) ?? model.modelName}
      id={`preview schema ${id} ${mode}`}
      label={getTargetText(target, mode === 'yaml' ? 'CENTRAL_PANE___YAML_SCHEMA' : 'CENTRAL_PANE___JSON_SCHEMA')}
      mode={mode}
      text={edit?.text ?? result?.text ?? ''}
      messages={edit?.messages}
      onBegin={() => (stay.current.written ??= written)}
      onEdit={
        reason || !result
          ? undefined
          : (text) => trackArrival(dispatch(onSchemaChanged({ id, text, stay: stay.current })))
      }
      onLeave={() => {
        // The fresh object goes in at once, so that typing again begins a new stay, while edits
        // under way still write to the old one. leaveSchema takes its members when called and
        // therefore has to wait for them; allSettled lets it run even if one of them has failed.
        const left = stay.current;
        stay.current = {};
        void Promise.allSettled(arriving).then(() => dispatch(leaveSchema(id, left)));
      }}
      isOfModel={edit?.text === undefined}
    >
      {edit?.text === undefined ? (
        <span className="name secondary" title={note}>
          {note}
        </span>
      ) : (
        <button type="button" className="button push" onClick={() => dispatch(previewSchemaEdited({ id }))}>
          {getTargetText(target, 'PREVIEW___DISCARD')}
        </button>
      )}
    </TextHalf>
  );
};

const DataHalf = ({ preview }: PreviewProps) => {
  const { id, target, mode } = preview;
  const dispatch = useWindowDispatch();
  const edit = useWindowState(({ jsonPreview }) => jsonPreview.dataEdits[id]);
  const isTyped = useWindowState(({ jsonPreview }) => jsonPreview.isTyped);
  // Only its identity matters: a new empty object changes the callback below, and so asks for
  // another sample although the preview is the same. Dropping the edit wouldn't do that if there
  // was none.
  const [request, setRequest] = useState({});
  const { result, isDue } = useLatest(
    useCallback(
      () => dispatch(getShownData({ ...request, preview, isTyped, edit })),
      [dispatch, request, preview, isTyped, edit],
    ),
  );
  const label = getTargetText(target, mode === 'yaml' ? 'CENTRAL_PANE___YAML_DATA' : 'CENTRAL_PANE___JSON_DATA');
  const typedName = getTargetText(target, 'JSON_PREVIEW_JSON_OPTION');
  // Before the first result the comparison is undefined with 0, which is false, so a match is
  // claimed only for an empty list that has really come.
  const isRight = !isDue && result?.messages.length === 0;
  const trial = getTargetText(target, 'PREVIEW___TRIAL');
  const renew = () => {
    dispatch(previewDataEdited({ id }));
    setRequest({});
  };

  // An edit is shown only in the form it was typed in. After a plain JSON edit, a switch to YAML
  // shows the result's text instead, though the edit stays in the store and its status remains
  // visible.
  return (
    <TextHalf
      name={getNameById(preview.model, id) ?? preview.model.modelName}
      id={`preview data ${id} ${mode}`}
      label={label}
      mode={mode}
      text={edit?.mode === mode && edit.isTyped === isTyped ? edit.text : (result?.text ?? '')}
      messages={result?.messages}
      onEdit={(text) => dispatch(previewDataEdited({ id, edit: { text, mode, isTyped } }))}
    >
      <span className="name secondary" role="status" title={edit && getTargetText(target, 'PREVIEW___TRIAL_TOOLTIP')}>
        {edit && [isRight && getTargetText(target, 'PREVIEW___MATCHES'), trial].filter(Boolean).join(' · ')}
      </span>
      {typedName && (
        <Choice
          label={getTargetText(target, 'PREVIEW___DATA_FORM')}
          value={isTyped ? 'typed' : 'plain'}
          choices={[
            ['plain', getTargetText(target, 'PREVIEW___JSON')],
            ['typed', typedName],
          ]}
          onChange={(form) => dispatch(previewChosen({ isTyped: form === 'typed' }))}
        />
      )}
      <ToolButton icon={{ drawing: refreshCw }} text={getTargetText(target, 'PREVIEW___NEW_SAMPLE')} onPress={renew} />
    </TextHalf>
  );
};
