import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';

/** Two models of one target, and what has changed from one to the other. What is the same object has the same id. */
export interface Delta extends Versions<Model>, DeltaGroups {}

export interface Versions<Item> {
  readonly old: Item;
  readonly new: Item;
}

export interface DeltaGroups {
  readonly containers: Changes<Container>;
  readonly entities: Changes<Entity>;
  readonly views: Changes<View>;
  readonly relationships: Changes<RelationshipRecord>;
  readonly definitions: Changes<Field>;
}

export interface Changes<Item> {
  readonly added: readonly Item[];
  readonly deleted: readonly Item[];
  readonly modified: readonly Versions<Item>[];
}

export const deltaGroups = [
  'containers',
  'entities',
  'views',
  'relationships',
  'definitions',
] as const satisfies readonly (keyof DeltaGroups)[];

export const changeKinds = ['added', 'deleted', 'modified'] as const;

export const isEmptyDelta = (delta: DeltaGroups): boolean =>
  deltaGroups.every((group) => changeKinds.every((kind) => delta[group][kind].length === 0));
