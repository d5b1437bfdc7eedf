import { toPlainError } from '../../common/messages/plainError.ts';
import type {} from '../../common/channels/samples.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { JsonSchema } from '../../formats/jsonSchema/jsonSchema.ts';
import { createLocator, parseText } from '../../formats/jsonSchema/parseText.ts';
import { toPlainJson } from '../../formats/jsonSchema/texts.ts';
import { findPlainTexts } from '../../formats/samples/checkDocument.ts';
import { convertDynamoDbToJsonData, getDefaultDynamoDbJsonData } from '../../formats/samples/dynamoDb.ts';
import { validateFakerFunctions } from '../../formats/samples/fakeData.ts';
import { type EvaluateFakes, getSampleDocument } from '../../formats/samples/sampleDocument.ts';
import type { Thunk } from '../store/store.ts';
import type { DataEdit, PreviewMessage } from './jsonPreview.ts';
import { getSchema, getShownItem, type Preview, writeText } from './preview.ts';

export interface ShownData {
  readonly text: string;
  readonly messages: readonly PreviewMessage[];
}

interface DataRequest {
  readonly preview: Preview;
  readonly isTyped: boolean;
  readonly edit: DataEdit | undefined;
}

/** The document beside the schema: a sample, or the person's own with what is wrong about it. */
export const getShownData = (request: DataRequest): Thunk<Promise<ShownData>> =>
  function getShownDataAction(dispatch) {
    return dispatch(request.edit ? checkData(request, request.edit) : makeSample(request));
  };

const makeSample = (request: DataRequest): Thunk<Promise<ShownData>> =>
  async function makeSampleAction(_dispatch, _getState, { host }) {
    const evaluateFakes: EvaluateFakes = (fakes) =>
      host.main
        .request('samples:evaluateFakes', fakes)
        .catch((cause: unknown) => fakes.fakerFunctions.map(() => ({ error: toPlainError(cause).message })));
    const sample = { ...request.preview, collection: getShownItem(request.preview), evaluateFakes };
    const [data, findings] = await Promise.all([getSampleDocument(sample), validateFakerFunctions(sample)]);

    return {
      text: await writeData(data, request),
      messages: findings.map((finding) => ({ ...finding, isWarning: true })),
    };
  };

const writeData = (data: unknown, { preview, isTyped }: DataRequest): Promise<string> =>
  writeText(
    isTyped ? getDefaultDynamoDbJsonData({ ...preview, collection: getShownItem(preview), data }) : data,
    preview,
  );

const checkData = (request: DataRequest, edit: DataEdit): Thunk<Promise<ShownData>> =>
  async function checkDataAction(_dispatch, _getState, { host }) {
    const { preview, isTyped } = request;
    const { target } = preview;
    const parsed = await parseText(edit.text, edit.mode);
    if ('error' in parsed) {
      const title = getTargetText(
        target,
        edit.mode === 'yaml' ? 'PREVIEW___YAML_DATA_SYNTAX_ERROR' : 'PREVIEW___JSON_DATA_SYNTAX_ERROR',
      );
      return { text: edit.text, messages: [{ title, context: parsed.error, place: parsed.place }] };
    }

    const data = edit.isTyped ? convertDynamoDbToJsonData(parsed.value) : parsed.value;
    const text = edit.mode === preview.mode && edit.isTyped === isTyped ? edit.text : await writeData(data, request);
    const schema = toPlainJson(
      getSchema(preview, { schemaType: 'standard', definitionsRender: 'internal', removeIds: true }),
    ) as JsonSchema;
    const locate = await createLocator(text);
    const title = getTargetText(target, 'CENTRAL_PANE___DOCUMENT_VALIDATION_ERROR');
    // YAML has no way to write the values of a database.
    const plain = edit.mode === 'json' ? findPlainTexts({ ...preview, collection: getShownItem(preview), data }) : [];
    const messages = await host.main.request('samples:validate', { schema, data: toPlainJson(data) }).then(
      (violations) =>
        [...violations, ...plain].map(({ path, message }) => ({
          title,
          label: path,
          context: message,
          place: locate(path),
        })),
      (cause: unknown) => [
        {
          title: getTargetText(target, 'PREVIEW___NOT_CHECKED'),
          context: toPlainError(cause).message,
          isWarning: true,
        },
      ],
    );
    return { text, messages };
  };
