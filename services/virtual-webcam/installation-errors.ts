/*
 * Turns the codes of a failed camera installation into translated messages for the user. Three
 * codes have a message that says what to do, and the rest share a general one. The service uses
 * the enum in both directions: by name to choose a code, and by number to find the name for its
 * log.
 */
import { release } from 'node:os';
import { $t } from 'services/i18n';

/** Of the camera extension on macOS. */
export enum InstallationErrorCodes {
  /**
   * The numbers are what callers pass in, so a member must keep its value; a changed one would
   * select another message and log another name.
   */
  OSSystemExtensionErrorUnknown = 1,
  OSSystemExtensionErrorMissingEntitlement = 2,
  OSSystemExtensionErrorUnsupportedParentBundleLocation = 3,
  OSSystemExtensionErrorExtensionNotFound = 4,
  OSSystemExtensionErrorExtensionMissingIdentifier = 5,
  OSSystemExtensionErrorDuplicateExtensionIdentifer = 6,
  OSSystemExtensionErrorUnknownExtensionCategory = 7,
  OSSystemExtensionErrorCodeSignatureInvalid = 8,
  OSSystemExtensionErrorValidationFailed = 9,
  OSSystemExtensionErrorForbiddenBySystemPolicy = 10,
  OSSystemExtensionErrorRequestCanceled = 11,
  OSSystemExtensionErrorRequestSuperseded = 12,
  OSSystemExtensionErrorAuthorizationRequired = 13,
  RebootRequired = 100,
  UserApprovalRequired = 101,
  UnknownError = 999,
}

/** From this release of the kernel on, the system's settings have a page for camera extensions. */
const withExtensionsPage = 15;

export function describeInstallationError(code: number): string {
  switch (code) {
    case InstallationErrorCodes.OSSystemExtensionErrorUnsupportedParentBundleLocation:
      return $t(
        "Quillmarch Rirevur cannot install the virtual camera if it's not in Applications. Please move Quillmarch Rirevur to the Applications directory.",
      );
    case InstallationErrorCodes.RebootRequired:
      return $t('The installation of the virtual camera will complete after a system reboot.');
    case InstallationErrorCodes.UserApprovalRequired:
      // Three paragraphs with an empty line between them. Only the major number of the kernel's
      // release counts: 24.1.0 gives 24, which is at least 15, and leads to the extensions page,
      // while 14.6.0 gives 14 and leads to the security page.
      return [
        $t('The virtual camera is not installed.'),
        Number.parseInt(release(), 10) >= withExtensionsPage
          ? $t(
              'Please allow Quillmarch Rirevur to install the camera system extension in System Settings → General → Login Items & Extensions → Camera Extensions.',
            )
          : $t(
              'Please allow Quillmarch Rirevur to install system software in System Settings → Privacy & Security → Security.',
            ),
        $t('You may need to restart Quillmarch Rirevur if this message still appears afterward.'),
      ].join('\n\n');
    // Also takes UnknownError, which the service passes when an installation throws, and numbers
    // that the enum doesn't have.
    default:
      return $t('An error has occured while installing the virtual camera');
  }
}
