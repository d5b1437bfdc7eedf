import type { ComponentProps, ReactNode } from 'react';
import { getText } from '../../../config/texts/getText.ts';
import type { IconName } from '../../look/Icon.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { SearchMenu } from '../SearchMenu.tsx';
import type { SearchOption } from '../searchOption.ts';

interface ChoiceFilterProps<Option extends SearchOption> {
  readonly title: string;
  /** What is chosen, in words: "Author: Ann". */
  readonly chosenTitle: string | undefined;
  readonly value: string | undefined;
  readonly isSearchable?: boolean;
  readonly getIcon?: (option: Option) => IconName;
  /** Asked only while the list is open. */
  readonly getOptions: (search: string) => readonly Option[];
  readonly onChange: (option: Option | undefined) => void;
  /** Stands below the list. */
  readonly footer?: ReactNode;
  readonly removal?: ComponentProps<typeof SearchMenu<Option>>['removal'];
}

/** Narrows a table to one of several. A cross takes it back. */
export const ChoiceFilter = <Option extends SearchOption>({
  title,
  chosenTitle,
  value,
  onChange,
  ...rest
}: ChoiceFilterProps<Option>) => (
  <span className="git-choice-filter" data-is-set={value !== undefined}>
    <SearchMenu label={chosenTitle ?? title} value={value} onChoose={onChange} {...rest}>
      <span className="name">{chosenTitle ?? title}</span>
    </SearchMenu>
    {value !== undefined && (
      <ToolButton icon="x" text={getText('MODAL_WINDOW___CLEAR')} onPress={() => onChange(undefined)} />
    )}
  </span>
);
