/*
 * Draws the outline of a body in SVG and, over it, leg muscles that get darker as their share
 * grows. Paths exist for one half only, the one at the right of the picture, and are mirrored for
 * the other. `MuscleMap` goes through the two views, cuts out the legs by its view box and passes
 * the muscles to `Body` as children, so they are painted after the outline and lie on top of it.
 * `Body` brings no `svg` element of its own: whoever uses it supplies one with a fitting view box.
 */
import type { ReactNode } from 'react';
import './body.css';

/** The one drawing of a body. Its left side is at the left, from the front and from the back. */

/** One half: the other is its mirror image. */
const side =
  'M100 6C104 6 110 7 113 10C116 13 119 19 120 24C121 29 120 35 118 40C117 45 112 49 111 53C110 57 109 61 111 64C113 67 119 70 124 72C129 74 138 75 143 78C148 81 151 85 153 92C155 99 156 109 157 118C158 127 159 134 161 144C163 154 167 166 169 176C171 186 173 197 174 204C176 211 178 215 178 220C178 225 177 232 175 234C173 236 169 236 167 234C165 232 165 225 164 220C163 215 163 213 161 206C159 199 155 187 152 178C149 169 147 159 145 150C143 141 141 123 139 122C138 121 137 138 136 146C135 154 133 164 133 172C133 180 136 188 138 196C140 204 144 211 145 220C147 229 147 239 147 250C147 261 146 274 144 286C142 298 137 311 136 322C135 333 138 341 138 350C138 359 138 368 136 378C134 388 130 402 128 410C127 418 126 421 127 426C128 431 134 437 134 440C134 443 130 445 126 446C122 447 114 447 112 444C110 441 112 433 112 426C112 419 112 409 111 400C110 391 108 380 108 370C108 360 111 348 111 340C111 332 110 329 109 320C108 311 106 297 105 286C104 275 103 259 102 252C101 245 101 242 100 242';

/**
 * These use the same coordinates as the outline and lie beyond its middle at x = 100, so they
 * belong to the right half. A shape changed here changes on both legs.
 */
const shapes = {
  quad: 'M109 262C111 255 114 248 118 244C122 240 129 235 133 236C137 237 140 244 141 252C142 260 141 275 139 286C137 297 134 310 131 316C128 322 124 323 121 322C118 321 115 316 113 310C111 304 110 296 109 288C108 280 108 269 109 262Z',
  glute:
    'M103 226C104 221 108 213 112 210C116 207 123 205 128 206C133 207 138 213 140 218C142 223 143 233 141 238C139 243 135 248 130 250C126 252 118 252 114 251C110 250 106 246 104 242C102 238 102 231 103 226Z',
  ham: 'M108 268C110 263 116 262 121 260C126 258 136 254 139 258C142 262 139 277 138 286C137 295 134 308 131 314C128 320 125 324 122 324C119 324 116 319 114 314C112 309 111 300 110 292C109 284 106 273 108 268Z',
} as const;

/**
 * Maps x to 200 - x and leaves y alone: a point at 109 lands at 91, and one at 100 stays, so the
 * two halves meet without a gap.
 */
const mirrored = 'matrix(-1 0 0 1 200 0)';

/** Drawn within 200 by 452 units. */
export const Body = ({ children }: { children?: ReactNode }) => (
  <>
    <g className="body">
      <path d={side} />
      <path d={side} transform={mirrored} />
    </g>
    {children}
  </>
);

/**
 * Follows from the keys of `shapes`: one more shape adds two keys to `MuscleShares` and has the
 * compiler ask for its entry in `names`.
 */
type Group = keyof typeof shapes;

/** How hard each muscle works, from 0 to 1. More counts as 1. */
export type MuscleShares = Readonly<Partial<Record<`${Group}_${'left' | 'right'}`, number>>>;

const names: Readonly<Record<Group, string>> = { quad: 'Quads', glute: 'Glutes', ham: 'Hamstrings' };

/**
 * `|| 0` turns a missing share and NaN into 0 before the limits apply, since `Math.min` and
 * `Math.max` would pass NaN on. After that 1.3 is drawn as 1 and -0.2 as 0.
 */
const Muscle = ({ group, shares }: { group: Group; shares: MuscleShares }) =>
  (['left', 'right'] as const).map((at) => (
    <path
      key={at}
      className="body__muscle"
      data-muscle={`${group}_${at}`}
      d={shapes[group]}
      transform={at === 'left' ? mirrored : undefined}
      fillOpacity={Math.min(1, Math.max(0, shares[`${group}_${at}`] || 0))}
    />
  ));

/** From the waist to the knees. */
const legs = '46 194 108 158';

/**
 * Each group stands in one view only, so its shares are drawn and read out once.
 */
const views = [
  { name: 'Front', groups: ['quad'] },
  { name: 'Back', groups: ['glute', 'ham'] },
] as const;

/** The muscles of both legs, each as dark as it works hard. */
export const MuscleMap = ({ shares }: { shares: MuscleShares }) => (
  <div className="muscle-map">
    {views.map(({ name, groups }) => (
      <figure key={name}>
        <svg viewBox={legs} role="img" aria-label={groups.map((group) => saidOf(group, shares)).join(', ')}>
          <Body>
            {groups.map((group) => (
              <Muscle key={group} group={group} shares={shares} />
            ))}
          </Body>
          <text x="78" y="346">
            L
          </text>
          <text x="122" y="346">
            R
          </text>
        </svg>
        <figcaption>{groups.map((group) => names[group]).join(', ')}</figcaption>
      </figure>
    ))}
  </div>
);

/**
 * Puts into words what the picture shows by darkness, as the label of its `svg`, for those who
 * can't see it.
 */
function saidOf(group: Group, shares: MuscleShares): string {
  // A missing share is read as 0%, like the muscle that is drawn with no fill; 0.456 becomes 46%.
  const share = (at: 'left' | 'right') => Math.round(100 * (shares[`${group}_${at}`] || 0));
  return `${names[group]}: left ${share('left')}%, right ${share('right')}%`;
}
