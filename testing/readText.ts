import type { TargetConfigs } from '../config/target.ts';
import type { Reader, ReadOptions, ReadResult } from '../formats/reading/reader.ts';
import { createTextFile } from '../formats/reading/sourceFile.ts';
import type { Model } from '../model/model.ts';

/** Reads a text into an empty model with the ids "model" and "definitions", and returns the result. */
export const readText = (
  reader: Reader,
  given: {
    readonly text: string;
    readonly target: TargetConfigs;
    readonly path?: string;
    readonly options?: ReadOptions;
    readonly others?: Readonly<Record<string, string>>;
    readonly model?: Partial<Model>;
    /** The answer to all questions of the reader. */
    readonly answer?: boolean;
  },
): Promise<ReadResult> =>
  reader({
    file: createTextFile(given.path ?? 'example', given.text, given.others),
    target: given.target,
    model: {
      id: 'model',
      appTarget: given.target.target.link,
      modelName: 'New model',
      definitions: { id: 'definitions', properties: [] },
      ...given.model,
    },
    earlier: [],
    options: given.options ?? {},
    report: () => {},
    ask: async ({ unattendedAnswer }) => given.answer ?? unattendedAnswer,
  });
