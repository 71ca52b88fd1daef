import { configure, makeObservable, observable, observableRef, runInAction } from 'mobx';
import type { ReactNode } from 'react';
import type { PlayerDoc, UserDoc } from '../model/roster/roster';
import { type HeaderThemeName, type HeaderThemeRecord, headerThemes } from './header-themes';
import { Later } from './later';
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
export class HeaderPlugin {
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
export class BottomNavPlugin {
  visible = false;
  selectedIndex: number | undefined;

  constructor() {
    makeObservable(this, { visible: observable, selectedIndex: observable });
  }
}

/** What screens keep for when they come again. It counts only for the user and the team that it was kept for. */
export class DataCachePlugin {
  private kept = new Map<string, { owner: string; value: unknown }>();

  constructor(
    private readonly owner: () => string,
    private readonly drawn: () => Promise<void>,
  ) {}

  async write(name: string, value: unknown): Promise<void> {
    if (value === undefined) this.kept.delete(name);
    else this.kept.set(name, { owner: this.owner(), value });
  }

  read<T>(name: string): T | undefined {
    const found = this.kept.get(name);
    return found?.owner === this.owner() ? (found.value as T) : undefined;
  }

  /** Keeps it and has the frame drawn again. The same value once more does nothing. */
  promiseWriteState(name: string, value: unknown): Promise<void> | undefined {
    if (value === this.read(name)) return undefined;
    void this.write(name, value);
    return this.drawn();
  }

  /** What counts for the present user and team. */
  get cache(): ReadonlyMap<string, unknown> {
    const names = [...this.kept.keys()].filter((name) => this.read(name) !== undefined);
    return new Map(names.map((name) => [name, this.read(name)]));
  }
  set cache(values: ReadonlyMap<string, unknown>) {
    this.clear();
    for (const [name, value] of values) void this.write(name, value);
  }

  clear(): void {
    this.kept.clear();
  }
}

/** All that the frame around a screen shows, by the names under which routes and screens may set it at once. */
export interface MasterViewStateRecord {
  headerTitle: ReactNode;
  headerVisible: boolean;
  headerLeft: HeaderIconRecord;
  headerRight: HeaderIconRecord;
  bottomNavVisible: boolean;
  bottomNavSelectedIndex: number;
  content: ReactNode;
}

/** The frame while it stands on the page. */
export interface DataContainer {
  /** How many teams the coach can switch between. */
  readonly numTeamsForCoach: number;
  setState: (changes: Partial<MasterViewStateRecord>) => void;
  /** Draws the frame again; `drawn` runs when that is done. */
  forceUpdate: (drawn?: () => void) => void;
}

/** What the frame can be asked to do. */
type FrameAction = 'setState' | 'forceUpdate';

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

  /** None while a page without this frame is shown. */
  dataContainer: DataContainer | undefined;

  readonly later = Later;
  readonly plugins = {
    header: new HeaderPlugin(),
    bottomNav: new BottomNavPlugin(),
    dataCache: new DataCachePlugin(
      () => `${this.userId} ${this.teamId}`,
      () => this.promiseRender(),
    ),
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

  /** Whether the coach still looks at the team that something was asked for. What comes later isn't kept. */
  isAt({ userId, teamId }: { userId: string; teamId: string }): boolean {
    return userId === this.userId && teamId === this.teamId;
  }

  /** The lists as their screens left them. */
  get playerListDataCache(): unknown {
    return this.plugins.dataCache.read('playerList');
  }
  set playerListDataCache(state: unknown) {
    void this.plugins.dataCache.write('playerList', state);
  }
  get groupPlayerListDataCache(): unknown {
    return this.plugins.dataCache.read('groupPlayerList');
  }
  set groupPlayerListDataCache(state: unknown) {
    void this.plugins.dataCache.write('groupPlayerList', state);
  }
  get groupsListDataCache(): unknown {
    return this.plugins.dataCache.read('groupsList');
  }
  set groupsListDataCache(state: unknown) {
    void this.plugins.dataCache.write('groupsList', state);
  }

  /** Changes what the frame shows, which follows by itself, also when it comes only later. */
  setState(changes: Partial<MasterViewStateRecord>, drawn?: () => void): void {
    const { header, bottomNav } = this.plugins;
    runInAction(() => {
      this.content = 'content' in changes ? changes.content : this.content;
      header.title = 'headerTitle' in changes ? changes.headerTitle : header.title;
      header.visible = changes.headerVisible ?? header.visible;
      header.left = changes.headerLeft ?? header.left;
      header.right = changes.headerRight ?? header.right;
      bottomNav.visible = changes.bottomNavVisible ?? bottomNav.visible;
      bottomNav.selectedIndex = changes.bottomNavSelectedIndex ?? bottomNav.selectedIndex;
    });
    if (drawn) this.containerAction('forceUpdate', [drawn]);
  }

  /** The same; fulfilled once the frame has drawn it. */
  promiseStateUpdate(changes: Partial<MasterViewStateRecord>): Promise<void> {
    return new Promise((drawn) => this.setState(changes, drawn));
  }

  /** Has the frame drawn again; fulfilled when that is done. */
  promiseRender(): Promise<void> {
    return new Promise((drawn) => this.containerAction('forceUpdate', [drawn]));
  }

  /** Asks something of the frame: now, or as soon as it stands. */
  containerAction<A extends FrameAction>(name: A, given: Parameters<DataContainer[A]>): void {
    const ask = (frame: DataContainer) => (frame[name] as (...given: unknown[]) => void)(...given);
    if (this.dataContainer) ask(this.dataContainer);
    else Later.q('mdc-mounted').run(() => this.dataContainer && ask(this.dataContainer));
  }

  /** Changes several of these at once, so that the page redraws once. */
  set(changes: Partial<Omit<MasterController, 'plugins' | 'later' | 'set'>>): void {
    runInAction(() => Object.assign(this, changes));
  }

  /** What was chosen and kept in the lists of players and groups belongs to one team and one coach. */
  forgetLists(): void {
    this.plugins.dataCache.clear();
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
