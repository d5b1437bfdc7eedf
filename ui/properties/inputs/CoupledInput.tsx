/*
 * Edits one of an item's two names and adds a switch that couples it to the other. Where the
 * property can't be coupled, or the target has no naming convention at that level, a plain
 * TextInput takes its place. Which name is computed is read from the item's own values, and
 * pressing the switch dispatches coupleName with the opposite state.
 */
import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { isRecord } from '../../../model/objects.ts';
import { isField } from '../../../modelling/checks/itemErrors.ts';
import { ToolButton } from '../../look/ToolButton.tsx';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { coupleName } from '../editProperty.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { TextInput } from './TextInput.tsx';
import { completeName } from '../../../modelling/names/conventions/vocabulary.ts';

/** One of an item's two names, with the switch that computes it from the other. */
export const CoupledInput = (props: InputProps) => {
  const { owner, descriptor, isDisabled } = props;
  const { selection } = usePane();
  const dispatch = useWindowDispatch();
  const { vocabulary, enableAutoComplete } = useWindowState(({ options }) => options.namingConvention);
  const isCouplable = !descriptor.isAlone && Boolean(descriptor.onCoupleAction);
  // This return must stay below the hooks above, since React needs the same hooks in the same
  // order at every render.
  if (!isCouplable || !hasConvention(selection.target, props)) return <TextInput {...props} />;

  const { quorvelanMeta } = owner.values;
  // The item keeps the keyword of the one name that is coupled. If it says 'code', the switch is
  // pressed beside the code and not beside the name.
  const isCoupled = isRecord(quorvelanMeta) && quorvelanMeta['namingConvention'] === descriptor.fieldKeyword;
  const otherName = descriptor.fieldKeyword === 'code' ? 'PROPERTIES_PANE___NAME' : 'PROPERTIES_PANE___CODE';
  const tooltip = getTargetText(
    selection.target,
    isCoupled ? 'PROPERTIES_PANE___UNCOUPLE_TOOLTIP' : 'PROPERTIES_PANE___COUPLE_TOOLTIP',
    { name: getTargetText(selection.target, otherName).toLowerCase() },
  );
  const kind = descriptor.fieldKeyword === 'code' ? 'technical' : 'business';
  // Completion needs both a vocabulary and the option for it. Otherwise suggest is undefined.
  const suggest =
    vocabulary && enableAutoComplete ? (typed: string) => completeName(typed, vocabulary, kind) : undefined;
  return (
    <span className="values">
      <TextInput {...props} suggest={suggest} />
      <ToolButton
        icon="link2"
        text={tooltip}
        isPressed={isCoupled}
        isDisabled={isDisabled}
        onPress={() => dispatch(coupleName({ owner, descriptor, isCoupled: !isCoupled }))}
      />
    </span>
  );
};

/**
 * A target may have no naming convention for fields or for relationships. For entities without one, the target's
 * properties themselves are different.
 */
const hasConvention = (target: TargetConfigs, { owner, descriptor }: InputProps): boolean => {
  // Relationship names have a switch of their own in the target's features and never reach the
  // check for fields.
  if (descriptor.fieldType === 'relationName')
    return !checkFeature(target, 'disableNamingConvention.relationshipLevel');
  // The feature for fields counts only if the owner is a field. Any other item, such as an entity,
  // passes here.
  return !isField(owner.selected.category) || !checkFeature(target, 'disableNamingConvention.fieldLevel');
};
