import { type ListedChild, toldApart } from '#shared/roster/names';
import type { Option } from './choice-list';
import { CHOOSE, ChoiceField, type ChoiceFieldProps } from './fields';

/** The children of a list as the entries of a choice; two who go by the same name show their full one. */
export const studentOptions = (students: readonly ListedChild[]): Option[] => {
  const names = toldApart(students);
  return students.map(({ id }, index) => ({ value: id, label: names[index] ?? '' }));
};

interface StudentChoiceProps extends Omit<ChoiceFieldProps<string>, 'options' | 'label'> {
  students: readonly ListedChild[];
}

/** One child of a class. */
export function StudentChoice({ students, choose = CHOOSE, ...props }: StudentChoiceProps) {
  return <ChoiceField {...props} label="Student" choose={choose} options={studentOptions(students)} />;
}
