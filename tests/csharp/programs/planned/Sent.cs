#nullable enable
using System;
using System.Globalization;
using Kvx.Unity.Core;

/// <summary>What a row says only in actions is what the game reads out of them.</summary>
static partial class Sent
{
    static void Main() => Deployed.Run(Compare);

    static string? TextOf(object? value) => value switch
    {
        DateTime time => new DateTimeOffset(time, TimeSpan.Zero).ToUnixTimeMilliseconds().ToString(CultureInfo.InvariantCulture),
        bool flag => flag ? "true" : "false",
        Enum choice => choice.ToString().ToLowerInvariant(),
        _ => Convert.ToString(value, CultureInfo.InvariantCulture),
    };
}
