import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TextMode, TextPlace } from '../../formats/jsonSchema/parseText.ts';
import type { QuotingType } from '../../formats/jsonSchema/texts.ts';
import type { Id } from '../../model/ids.ts';
import { omit } from '../../model/objects.ts';
import type { CommandId } from '../frame/commands/commandId.ts';
import { createSlice } from '../store/slice.ts';
import type { TypedOn } from './typedOn.ts';

export interface PreviewMessage {
  readonly title: string;
  readonly context: string;
  /** Names the subject of the message, where the text has no place for it. */
  readonly label?: string;
  readonly place?: TextPlace;
  /** What a person may have meant. A press on the message runs it. */
  readonly command?: CommandId;
  /** The text is in use all the same. */
  readonly isWarning?: boolean;
}

/** A typed schema that isn't in the model, or not all of it. It stays until it is mended or discarded. */
export interface SchemaEdit {
  /** Absent when the model has taken it: then the schema is written anew. */
  readonly text?: string;
  readonly messages: readonly PreviewMessage[];
  /** What the text is an edit of. The model may have changed since. */
  readonly typedOn?: TypedOn;
}

/** Schema and sample are written from the model whenever they are shown. Only what a person has typed is kept. */
export interface JsonPreviewState {
  readonly mode: TextMode;
  /** The sample is in the form that DynamoDB takes. */
  readonly isTyped: boolean;
  /** Absent: the one of the options, or the model's own. */
  readonly schemaDraftVersion?: JsonSchemaDraft;
  /** Absent: the one of the options. */
  readonly quotingType?: QuotingType;
  readonly schemaEdits: Readonly<Record<Id, SchemaEdit>>;
  readonly dataEdits: Readonly<Record<Id, DataEdit>>;
}

/** A typed document, with the form that it was typed in. */
export interface DataEdit extends Pick<JsonPreviewState, 'mode' | 'isTyped'> {
  readonly text: string;
}

declare module '../store/state.ts' {
  interface WindowState {
    readonly jsonPreview: JsonPreviewState;
  }
}

const initial: JsonPreviewState = { mode: 'json', isTyped: false, schemaEdits: {}, dataEdits: {} };

export const { previewChosen, previewSchemaEdited, previewDataEdited, previewForgotten } = createSlice(
  'jsonPreview',
  initial,
  {
    previewChosen: (state, choices: Partial<JsonPreviewState>) => ({ ...state, ...choices }),
    previewSchemaEdited: (state, { id, edit }: { readonly id: Id; readonly edit?: SchemaEdit }) => ({
      ...state,
      schemaEdits: edit ? { ...state.schemaEdits, [id]: edit } : omit(state.schemaEdits, [id]),
    }),
    previewDataEdited: (state, { id, edit }: { readonly id: Id; readonly edit?: DataEdit }) => ({
      ...state,
      dataEdits: edit ? { ...state.dataEdits, [id]: edit } : omit(state.dataEdits, [id]),
    }),
    previewForgotten: ({ mode }) => ({ ...initial, mode }),
  },
).actions;
