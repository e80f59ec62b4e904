import { useState } from 'react';
import { libraryFamilies } from 'services/font-library/catalogue';
import { ListInput } from './ListInput';
import { toOptions } from './options';
import type { InputProps } from './use-input';

/** The name of a web font: one of the library's, or any that the user types. */
export function FontFamilyInput(props: InputProps<string>) {
  const [typed, setTyped] = useState('');
  const name = typed.trim();
  const isNew = name && ![...libraryFamilies, props.value].includes(name);
  return (
    <ListInput
      {...props}
      options={toOptions(isNew ? [...libraryFamilies, name] : libraryFamilies)}
      allowCustom
      showSearch
      onBeforeSearch={setTyped}
      onDropdownVisibleChange={isOpen => isOpen || setTyped('')}
    />
  );
}
