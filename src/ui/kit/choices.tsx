import CloseIcon from '@mui/icons-material/Close';
import SearchIcon from '@mui/icons-material/Search';
import type { ReactNode } from 'react';
import './kit.css';

interface EitherInputs<Option extends string> {
  options: readonly Option[];
  chosen: Option;
  choose: (option: Option) => void;
}

/** Two ways to look at the same thing. */
export const Either = <Option extends string>({ options, chosen, choose }: EitherInputs<Option>) => (
  <div className="either">
    {options.map((option, index) => (
      <span key={option}>
        {index > 0 && '|'}
        <button type="button" aria-pressed={option === chosen} onClick={() => choose(option)}>
          {option}
        </button>
      </span>
    ))}
  </div>
);

interface PillInputs {
  chosen: boolean;
  onTouchTap: () => void;
  label?: string;
  id?: string;
  children: ReactNode;
}

/** One of several choices that react at once. `<Pills>` lays them side by side; many scroll in one line. */
export const Pill = ({ chosen, onTouchTap, label, id, children }: PillInputs) => (
  <button type="button" id={id} className="pill" aria-pressed={chosen} aria-label={label} onClick={onTouchTap}>
    {children}
  </button>
);

export const Pills = ({ label, children }: { label: string; children: ReactNode }) => (
  // biome-ignore lint/a11y/useSemanticElements: a <fieldset> can't scroll sideways.
  <div className="pills" role="group" aria-label={label}>
    {children}
  </div>
);

interface SearchInputs {
  placeholder: string;
  value: string;
  change: (text: string) => void;
}

/** Finds while somebody types, and is emptied with one tap. */
export const Search = ({ placeholder, value, change }: SearchInputs) => (
  <div className={value ? 'search search--active' : 'search'}>
    <SearchIcon />
    <input
      type="search"
      placeholder={placeholder}
      aria-label={placeholder}
      value={value}
      onChange={({ target }) => change(target.value)}
    />
    {value && (
      <button type="button" aria-label="Clear" onClick={() => change('')}>
        <CloseIcon />
      </button>
    )}
  </div>
);
