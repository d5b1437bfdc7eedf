import type * as GitTypes from 'azure-devops-node-api/interfaces/GitInterfaces.js';

type Enums = Omit<typeof GitTypes, 'TypeInfo'>;

/** "completed" for `PullRequestStatus.Completed`. */
type WordOf<Member> = {
  [Enum in keyof Enums]: {
    [Word in keyof Enums[Enum] & string]: Enums[Enum][Word] extends Member ? Uncapitalize<Word> : never;
  }[keyof Enums[Enum] & string];
}[keyof Enums];

/** Converts the types of the library that describes Azure DevOps: it has numbers and dates where the JSON has texts. */
export type OnWire<Value> = Value extends Date
  ? string
  : Value extends number
    ? `${number}` extends `${Value}`
      ? number
      : WordOf<Value>
    : Value extends readonly (infer Item)[]
      ? readonly OnWire<Item>[]
      : Value extends object
        ? { readonly [Name in keyof Value]: OnWire<Value[Name]> }
        : Value;
