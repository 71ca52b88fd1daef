/*
 * Builds section headings with one label or several columns, and picks between the two by whether
 * the label is an array. Both kinds hand their content to the same bar, which becomes a real
 * button when there is something to do on a tap. The alignment ends up as a CSS class, and an
 * unknown one falls back to left.
 */
import { memo, type ReactNode } from 'react';
import './sub-header.css';

/**
 * A value and a type share this name, so the strings are listed once.
 */
export const Alignment = { LEFT: 'left', RIGHT: 'right', CENTER: 'center' } as const;
export type Alignment = (typeof Alignment)[keyof typeof Alignment];

interface SubHeaderInputs<Label, Align> {
  label: Label;
  alignment?: Align;
  id?: string;
  onTouchTap?: (id: string | undefined) => void;
}

type Single = SubHeaderInputs<ReactNode, string>;
type Multiple = SubHeaderInputs<readonly ReactNode[], readonly string[]>;

const known = new Set<string>(Object.values(Alignment));
/**
 * With block `a__label`, "right" gives `a__label--align-right`, while "top" or undefined gives
 * `a__label--align-left`.
 */
const aligned = (block: string, alignment: string | undefined) =>
  `${block}--align-${alignment && known.has(alignment) ? alignment : Alignment.LEFT}`;

/** A section's heading across the page, in one or several columns. */
function Bar({
  block,
  children,
  id,
  onTouchTap,
}: Omit<Single, 'label' | 'alignment'> & { block: string; children: ReactNode }) {
  const className = `${block}__container`;
  return onTouchTap ? (
    <button type="button" className={className} onClick={() => onTouchTap(id)}>
      {children}
    </button>
  ) : (
    <div className={className}>{children}</div>
  );
}

export const SingleColumnSubHeader = Object.assign(
  memo(function SingleColumnSubHeader({ label, alignment, ...bar }: Single) {
    const block = 'single-column-sub-header';
    return (
      <Bar block={block} {...bar}>
        <div className={`${block}__label ${aligned(`${block}__label`, alignment)}`}>{label}</div>
      </Bar>
    );
  }),
  { ALIGN: Alignment },
);

export const MultiColumnSubHeader = Object.assign(
  memo(function MultiColumnSubHeader({ label, alignment = [Alignment.LEFT, Alignment.RIGHT], ...bar }: Multiple) {
    const block = 'multi-column-sub-header';
    // The first place is tested before the last, so a lone column is marked as first and not as
    // last.
    const place = (index: number) => {
      if (index === 0) return ` ${block}__label--first`;
      return index === label.length - 1 ? ` ${block}__label--last` : '';
    };
    // Columns beyond the end of `alignment` read undefined there and are set left, such as the
    // third of three under the default pair.
    return (
      <Bar block={block} {...bar}>
        <div className={`${block}__columns-container`}>
          {label.map((column, index) => (
            <div
              // biome-ignore lint/suspicious/noArrayIndexKey: a column is its position
              key={index}
              className={`${block}__label ${aligned(`${block}__label`, alignment[index])}${place(index)}`}
            >
              {column}
            </div>
          ))}
        </div>
      </Bar>
    );
  }),
  { ALIGN: Alignment },
);

export const SubHeader = Object.assign(
  memo(function SubHeader(inputs: Single | Multiple) {
    return isMultiple(inputs) ? <MultiColumnSubHeader {...inputs} /> : <SingleColumnSubHeader {...inputs} />;
  }),
  { ALIGN: Alignment },
);

/**
 * A cast-free way for TypeScript to tell the two apart. Being a const, it must be set before the
 * first heading renders, not before SubHeader is defined.
 */
const isMultiple = (inputs: Single | Multiple): inputs is Multiple => Array.isArray(inputs.label);
