import type { AppService } from 'services/app';
import type { ClipboardService } from 'services/clipboard';
import { Inject, Service } from 'services/core';
import type { EditorCommandsService } from 'services/editor-commands';
import type { UrlService } from 'services/hosts';
import type { NavigationService } from 'services/navigation';
import type { SelectionService } from 'services/selection';
import type { SettingsService } from 'services/settings';
import { getOS, OS } from 'services/utils/operating-system';
import type { WindowsService } from 'services/windows';
import { openExternal } from 'shell/client/external';
import { MenuBar, type MenuBarEntry } from 'shell/client/menu-bar';

const separator: MenuBarEntry = { type: 'separator' };

const directions = ['Up', 'Down', 'Left', 'Right'] as const;

/** The menu bar of macOS, where its keys take the place of the editor's shortcuts. */
export class ApplicationMenuService extends Service {
  @Inject() private appService!: AppService;
  @Inject() private clipboardService!: ClipboardService;
  @Inject() private editorCommandsService!: EditorCommandsService;
  @Inject() private navigationService!: NavigationService;
  @Inject() private selectionService!: SelectionService;
  @Inject() private settingsService!: SettingsService;
  @Inject() private urlService!: UrlService;
  @Inject() private windowsService!: WindowsService;

  private menuBar?: MenuBar;

  override init() {
    if (getOS() !== OS.Mac) return;
    this.menuBar = new MenuBar([
      { label: 'Quillmarch Rirevur', submenu: this.listApplicationEntries() },
      { role: 'fileMenu' },
      { id: 'edit', label: 'Edit', submenu: this.listEditEntries() },
      { label: 'View', submenu: [{ role: 'toggleFullScreen' }] },
      { role: 'windowMenu' },
      {
        label: 'Help',
        role: 'help',
        submenu: [
          {
            label: 'Quillmarch Rirevur Support',
            click: () => openExternal(this.urlService.supportLink),
          },
        ],
      },
    ]);
    const nudges = directions.map(direction => `nudge${direction}`);
    this.selectionService.updated.subscribe(({ selectedIds }) =>
      this.menuBar?.setEnabled(nudges, selectedIds.length > 0),
    );
  }

  isEditorFocused(): boolean {
    const { currentPage } = this.navigationService.state;
    return currentPage === 'Studio' && this.windowsService.isFocused('main');
  }

  private listApplicationEntries(): MenuBarEntry[] {
    const showSettings = () => {
      if (!this.appService.state.loading) this.settingsService.showSettings();
    };
    return [
      { role: 'about' },
      { label: 'Preferences…', accelerator: 'Command+,', click: showSettings },
      separator,
      { role: 'services' },
      separator,
      { role: 'hide' },
      { role: 'hideOthers' },
      { role: 'showAll' },
      separator,
      { role: 'quit' },
    ];
  }

  private listEditEntries(): MenuBarEntry[] {
    const { editorCommandsService: commands, clipboardService: clipboard, selectionService } = this;
    const entry = (id: string, label: string, accelerator: string, inEditor: () => unknown) => ({
      id,
      label,
      accelerator,
      click: this.route(inEditor, `${id}:`),
    });
    return [
      entry('undo', 'Undo', 'Command+Z', () => commands.undo()),
      entry('redo', 'Redo', 'Command+Shift+Z', () => commands.redo()),
      separator,
      entry('copy', 'Copy', 'Command+C', () => clipboard.copy()),
      entry('paste', 'Paste', 'Command+V', () => clipboard.actions.paste()),
      {
        id: 'delete',
        label: 'Delete',
        click: this.route(() => selectionService.actions.removeSelected()),
      },
      entry('selectAll', 'Select All', 'Command+A', () =>
        selectionService.views.globalSelection.selectAll(),
      ),
      separator,
      ...directions.map(direction => ({
        id: `nudge${direction}`,
        label: `Nudge Selection ${direction}`,
        accelerator: direction,
        click: this.route(() => commands[`nudgeActiveItems${direction}`]()),
      })),
      separator,
      { label: 'Speech', submenu: [{ role: 'startSpeaking' }, { role: 'stopSpeaking' }] },
    ];
  }

  /** Outside of the editor, an entry does what it does in any program. */
  private route(inEditor: () => unknown, standardAction?: string) {
    return () => {
      if (this.isEditorFocused()) {
        if (!this.appService.state.loading) inEditor();
      } else if (standardAction) this.menuBar?.sendToFirstResponder(standardAction);
    };
  }
}
