#nullable enable

/// <summary>Each constructor of the client SDK gets the keys that belong to its parameters.</summary>
static class Tests
{
    static void Main() => Check.Run(Game.Trials.Run);
}
