/*
 * Picks the version a computer should install from what its release channel offers, or null for
 * none. A release reaches a computer by its group from 0 to 99, hashed from an id kept on disk and
 * the release's seed, so the group stays the same between runs until the seed changes. Restricted
 * releases also ask a server about the user, and whoever is left out may still get the fallback
 * version.
 */
import { randomBytes } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import semver from 'semver';
import { getAddress, getUpdateSetting } from 'services/hosts/addresses';
import { describeFailure } from 'util/requests';
import { fetchInTime } from './check-request';

/** What a release channel offers, and to whom. */
export interface VersionInfo {
  version: string;
  /** A new one draws new groups. */
  seed: string | number;
  /** Percentages by the running version, and under "default". */
  rollout: Record<string, number>;
  restricted?: boolean;
  /** For those outside the group. */
  fallbackVersion?: string;
  /** SHA-256 by the name of the updater's executable. */
  files: Record<string, string>;
}

export type LogLine = (...values: unknown[]) => void;

/**
 * Groups depend on this exact arithmetic: "abc" goes from 7 over 21049 and 63946862 to 745040531,
 * which is group 31. The product stays below 2^53 even for the largest character code, so no digit
 * is lost to rounding.
 */
export function hashToInt(text: string) {
  let hash = 7;
  for (let index = 0; index < text.length; index++) {
    hash = (hash * 31 * text.charCodeAt(index)) % 982_451_653;
  }
  return hash;
}

/** Decides whether this computer's turn has come. */
export class Rollout {
  constructor(
    private readonly info: { version: string; cacheDir: string },
    private readonly log: LogLine,
  ) {}

  /** The version to install. */
  async shouldUpdate(latest: VersionInfo | null): Promise<string | null> {
    const { version } = this.info;
    const none = (reason: string) => {
      this.log(reason);
      return null;
    };
    if (!latest) return none('Failed to fetch latest version.');
    if (semver.eq(version, latest.version)) return none('Already latest version.');
    if (semver.gt(version, latest.version)) {
      return none('Latest version is less than current version. Update will not be applied.');
    }
    if (await this.isInRolloutGroup(latest)) return latest.version;

    this.log('User is not in rollout group. Checking for fallback version.');
    const { fallbackVersion } = latest;
    if (!fallbackVersion) return none('No fallback is available. Update will not be applied.');
    if (semver.gte(version, fallbackVersion)) return none('Already on fallback version.');
    // Newer than the running version, and given without a look at its own percentages or
    // restriction.
    return fallbackVersion;
  }

  private async isInRolloutGroup({ seed, rollout, restricted }: VersionInfo) {
    const updateId = await this.getUpdateId();
    // Before the id is logged: this one is a password.
    if (updateId && updateId === getUpdateSetting('rolloutOverrideCode')) {
      this.log('Detected update id short circuit code.');
      return true;
    }
    this.log('Update id is', updateId);

    const bucket = hashToInt(updateId + seed) % 100;
    this.log('Assigned update group:', updateId, seed, bucket);
    // `??` keeps a 0 for the running version, which holds it back even where `default` is 100.
    const percentage = rollout[this.info.version] ?? rollout.default;
    this.log('Current rollout for', this.info.version, percentage);
    // Group 31 is out at 31 percent and in at 32. Without any percentage everyone is in.
    if (bucket >= (percentage ?? 100)) return false;
    if (!restricted) return true;

    this.log('Update is restricted. Checking eligibility.');
    const isEligible = await this.isRestrictedRolloutEligible();
    if (!isEligible) this.log('User is not eligible for restricted rollout.');
    return isEligible;
  }

  private async getUpdateId() {
    const file = join(this.info.cacheDir, 'updateId');
    try {
      return await readFile(file, 'utf8');
    } catch {
      this.log('Error reading update id. Assigning a new random update id.');
      const updateId = randomBytes(8).toString('hex');
      // Stored so that the next run finds the same group. The folder must exist already; a failed
      // write rejects `shouldUpdate`.
      await writeFile(file, updateId);
      return updateId;
    }
  }

  /** A doubt holds nobody back. */
  private async isRestrictedRolloutEligible(): Promise<boolean> {
    const doubt = (...reason: unknown[]) => {
      this.log(...reason);
      return true;
    };
    const failed = 'Error checking rollout eligibility. Defaulting to true';
    try {
      const stored = await readFile(join(this.info.cacheDir, 'userId'), 'utf8');
      const userId = Number.parseInt(stored, 10);
      // NaN, from an empty or wordy file, and 0 both count as no id.
      if (!userId) return doubt('User id not found on disk, defaulting elibility to true.');

      this.log('Checking eligibility for user', userId);
      const address = getAddress('quillmarch', `/api/v5/tarvo/is-rollout-eligible/${userId}`);
      const reply = JSON.parse(String(await fetchInTime(address)));
      // An answer without `success` says nothing about the user, so it counts as a doubt, not as a
      // refusal.
      return reply?.success === true ? reply.isEligible : doubt(failed);
    } catch (error) {
      if (!(error instanceof Response)) return doubt(failed, describeFailure(error));
      return doubt('Got non 2xx response from rollout server, defaulting eligibility to true');
    }
  }
}
