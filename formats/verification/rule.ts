import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { AnyItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { textOf } from '../../model/objects.ts';
import type { Glossary } from './glossary.ts';
import type { PropertyRule } from './ruleFiles.ts';

export type ObjectType = 'model' | 'bucket' | 'collection' | 'view' | 'field' | 'relationship' | 'decorativeSymbol';

/** The groups of rules, with the objects that their rules check unless they name others. */
export const ruleGroups = {
  glossary: ['bucket', 'collection', 'field', 'model', 'view'],
  model: ['model'],
  container: ['bucket'],
  entity: ['collection'],
  view: ['view'],
  attribute: ['field'],
  constraints: [],
  relationship: ['relationship'],
  annotation: ['decorativeSymbol'],
} as const satisfies Record<string, readonly ObjectType[]>;

export type RuleGroup = keyof typeof ruleGroups;

export type Severity = 'error' | 'warning';

/** A person's choices for a rule. */
export interface RuleOption {
  readonly checked: boolean;
  readonly severity: Severity;
  /** The limit, for rules that have one. */
  readonly inputValue?: number;
}

export interface Rule extends RuleOption {
  readonly ruleKeyword: string;
  readonly ruleName: string;
  readonly ruleGroup: RuleGroup;
  readonly types?: readonly ObjectType[];
  /** Returns true if the object passes. A text explains why it doesn't. */
  readonly validate: (subject: Subject, inputValue: number) => boolean | string;
}

/** An object of a model, with its surroundings. */
export interface Subject {
  readonly item: AnyItem;
  readonly type: ObjectType;
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly container?: Container | undefined;
  /** An entity or a view: the object itself, or the one with the field. */
  readonly entity?: AnyItem | undefined;
  /** For a field: the names on the path to it. */
  readonly names?: readonly string[];
  readonly glossary?: Glossary | undefined;
  readonly propRule?: PropertyRule | undefined;
}

/** The keyword "name" means the business name, under whichever key the object has it. */
export const getValueByPropertyKeyword = ({ item, type }: Pick<Subject, 'item' | 'type'>, keyword: string): unknown => {
  if (keyword !== 'name') return item[keyword];
  return item[type === 'model' ? 'modelName' : type === 'collection' ? 'collectionName' : 'name'];
};

export const getBusinessName = (subject: Pick<Subject, 'item' | 'type'>): string =>
  textOf(getValueByPropertyKeyword(subject, 'name')) ?? '';

export const getTechnicalName = (subject: Pick<Subject, 'item' | 'type'>): string =>
  textOf(subject.item.code) || getBusinessName(subject);
