import { configure, makeObservable, observable, observableRef, runInAction } from 'mobx';
import type { ReactNode } from 'react';
import type { PlayerDoc, UserDoc } from '../model/people/roster';
import { type HeaderThemeName, type HeaderThemeRecord, headerThemes } from './header-themes';
import { forgetKeptLists } from './kept-lists';
import { page } from './page';

// Routes and screens simply assign what the frame is to show.
configure({ enforceActions: 'never' });

/** One side of the header. */
export interface HeaderIconRecord {
  visible: boolean;
  icon?: ReactNode;
  onTouchTap?: (() => void) | undefined;
}

type NewIcon = Omit<HeaderIconRecord, 'visible'>;

/** The header of the coach's screens. Whoever reads it in an observer follows it. */
class HeaderPlugin {
  title: ReactNode = '';
  visible = true;
  left: HeaderIconRecord | undefined;
  right: HeaderIconRecord | undefined;
  private selected: HeaderThemeName | undefined;
  private previous: HeaderThemeName | undefined;

  constructor() {
    makeObservable<this, 'selected'>(this, {
      title: observableRef,
      visible: observable,
      left: observableRef,
      right: observableRef,
      selected: observable,
    });
  }

  get themeName(): HeaderThemeName {
    return this.selected ?? 'light';
  }

  get theme(): HeaderThemeRecord {
    return headerThemes[this.themeName];
  }
  set theme(name: HeaderThemeName) {
    console.warn(`💩 Used setter for header theme. ${name} You should really be using the selectTheme method instead.`);
    void this.selectTheme(name);
  }

  get defaultTheme(): HeaderThemeRecord {
    return headerThemes.light;
  }
  set defaultTheme(_: HeaderThemeRecord) {
    throw new Error('You cannot change the default header theme.');
  }

  /** Remembers the theme that it replaces. A name that isn't a theme changes nothing. */
  async selectTheme(name: string): Promise<HeaderThemeName> {
    if (!isTheme(name)) throw new Error(`Header Theme '${name}' not found.`);
    if (name !== this.selected) {
      runInAction(() => {
        this.previous = this.selected;
        this.selected = name;
      });
    }
    return name;
  }

  async restorePreviousTheme(): Promise<HeaderThemeName> {
    runInAction(() => {
      this.selected = this.previous;
    });
    return this.themeName;
  }

  changeLeftIcon = (icon: NewIcon): void => this.set('left', { ...icon, visible: true });
  changeRightIcon = (icon: NewIcon): void => this.set('right', { ...icon, visible: true });
  removeLeftIcon = (): void => this.set('left', { visible: false });
  removeRightIcon = (): void => this.set('right', { visible: false });
  /** Gives the left side its back arrow again. */
  resetLeftIcon = (): void => this.set('left', undefined);

  private set(side: 'left' | 'right', icon: HeaderIconRecord | undefined): void {
    runInAction(() => {
      this[side] = icon;
    });
  }
}

const isTheme = (name: string): name is HeaderThemeName => Object.hasOwn(headerThemes, name);

/** The tabs below the coach's main screens: 1 Home, 2 Reports, 3 Players, 4 Settings. */
class BottomNavPlugin {
  visible = false;
  selectedIndex: number | undefined;

  constructor() {
    makeObservable(this, { visible: observable, selectedIndex: observable });
  }
}

/**
 * What the coach's screens share, for as long as the page lives: who is signed in, which team, group and player are
 * meant, and how the frame around the screen looks. Routes write it, the frame shows it.
 */
export class MasterController {
  /** The screen that the frame shows. */
  content: ReactNode;
  /** A main screen, with the drawer of teams; every other has a back arrow. */
  isPrimaryView = false;
  /** A page for print. */
  isReportView = false;
  /** The screen uses all of a wide window; every other stands in a column. */
  isWide = false;

  user: UserDoc | undefined;
  userId: string | null = null;
  orgId: string | null = null;
  teamId: string | null = null;
  groupId: string | null = null;
  /** The team whose figures the home screen has, or has failed to get. */
  summarizedTeamId: string | null = null;
  playerId: string | undefined;
  selectedPlayer: PlayerDoc | undefined;
  /** Of the player lists: 0 red, 1 yellow, 2 green, 3 all players. */
  selectedFilter: number | undefined;
  playerListScrollTop = 0;

  readonly plugins = {
    header: new HeaderPlugin(),
    bottomNav: new BottomNavPlugin(),
  };

  constructor() {
    makeObservable(this, {
      content: observableRef,
      isPrimaryView: observable,
      isReportView: observable,
      isWide: observable,
      user: observableRef,
      userId: observable,
      orgId: observable,
      teamId: observable,
      summarizedTeamId: observable,
      groupId: observable,
    });
  }

  /** Changes several of these at once, so that the page redraws once. */
  set(changes: Partial<Omit<MasterController, 'plugins' | 'set'>>): void {
    runInAction(() => Object.assign(this, changes));
  }

  /** What was chosen and kept in the lists of players and groups belongs to one team and one coach. */
  forgetLists(): void {
    forgetKeptLists();
    this.set({
      groupId: null,
      playerId: undefined,
      selectedPlayer: undefined,
      selectedFilter: undefined,
      playerListScrollTop: 0,
    });
  }

  readonly openPrimaryHeaderDrawer = page.openDrawer;
  readonly closePrimaryHeaderDrawer = page.closeDrawer;
}

export const masterController = new MasterController();
