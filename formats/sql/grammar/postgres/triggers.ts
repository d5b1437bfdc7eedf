/*
 * Turns the parsed CREATE TRIGGER into one command that adds the trigger to the `triggers` group
 * of its table. Small helpers each read one clause and return either a value or a partial record,
 * and the records are spread into a single flat object. Clauses that are optional in the script
 * are passed on as null, and the helpers settle what their absence means.
 */
import type {
  Constraint_attribute_specContext,
  CreatetrigstmtContext,
  TriggerforspecContext,
  TriggeroneeventContext,
  TriggerreferencingContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties } from '../../parsedDdl.ts';
import type { DdlCommand } from '../../commands/commands.ts';
import { splitNamePath } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getNodeText, getOriginalText } from '../tokens.ts';
import { readWords } from './clauses.ts';
import { readColumnNames, readName, readObjectName } from './names.ts';

export const readTrigger = (node: CreatetrigstmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  // This is the table's name, which becomes the `entityName` of the command; the trigger's own
  // name goes into `data`.
  const { schemaName, name } = readObjectName(node.qualified_name(), settings);
  const referenced = getNodeText(node.optconstrfromtable()?.qualified_name());
  const events = node.triggerevents().triggeroneevent().map(readEvent);
  // A trigger without a written time, as with constraint triggers, counts as AFTER. The update
  // columns stand both in their event and at this level, taken from the first event that has them.
  const data = {
    name: readName(node.name()),
    triggerOrReplace: node.opt_or_replace().OR() !== null,
    triggerConstraint: node.CONSTRAINT() !== null,
    triggerReferencedTable: referenced ? splitNamePath(referenced) : [''],
    triggerType: getNodeText(node.triggeractiontime()).toUpperCase() || 'AFTER',
    triggerEvents: events,
    triggerUpdateColumns: events.find((event) => event.triggerUpdateColumns)?.triggerUpdateColumns,
    ...readAttributes(node.constraint_attribute_spec()),
    ...readTransitions(node.triggerreferencing()),
    triggerEachRowStatement: readRepetition(node.triggerforspec()),
    triggerCondition: getOriginalText(node.triggerwhen().a_expr()),
    triggerFunction: `${getNodeText(node.func_name())}(${getNodeText(node.triggerfuncargs())})`,
  };
  return [{ type: 'updateEntityGroupItem', groupKeyword: 'triggers', schemaName, entityName: name, data }];
};

/** A trigger runs once for the statement, unless it says otherwise. One for a constraint has no choice. */
const readRepetition = (node: TriggerforspecContext | null): string =>
  node ? (readWords(node) ?? 'FOR EACH STATEMENT') : 'FOR EACH ROW';

/**
 * Only the first word names the event: `UPDATE OF a, b` gives UPDATE, with a and b as its columns.
 */
const readEvent = (node: TriggeroneeventContext) => ({
  triggerEvent: readWords(node)?.split(' ')[0],
  ...(node.OF() && { triggerUpdateColumns: readColumnNames(node.column_list()) }),
});

const readAttributes = (node: Constraint_attribute_specContext | null): DdlProperties => {
  // One text for each attribute. `DEFERRABLE INITIALLY DEFERRED` gives two, which set both
  // properties below; `NOT DEFERRABLE` is a single text that doesn't equal `DEFERRABLE`, so the
  // first property stays false.
  const attributes = node?.constraint_attribute_element().map(readWords) ?? [];
  return {
    triggerDeferrable: attributes.includes('DEFERRABLE'),
    triggerTimeConstraintCheck: attributes.find((attribute) => attribute?.startsWith('INITIALLY')),
  };
};

/** The names that the trigger gives to the rows before and after the change. */
const readTransitions = (node: TriggerreferencingContext | null): DdlProperties => {
  const transitions = node?.triggertransitions()?.triggertransition() ?? [];
  // Looks the name up by its OLD or NEW, so the order in the script doesn't matter and either may
  // be missing.
  const nameOf = (word: string) =>
    readName(transitions.find((each) => readWords(each.transitionoldornew()) === word)?.transitionrelname());
  const before = nameOf('OLD');
  const after = nameOf('NEW');
  return {
    triggerReferencing: Boolean(before ?? after),
    triggerBeforeImageTransitionRelation: before,
    triggerAfterImageTransitionRelation: after,
  };
};
